import { ArrowRight } from 'lucide-react';
import { useState } from 'react';
import { weeklyPlaces } from '../../../common/schedule.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { orderBy } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';
import { Button, Card, LoadingState, Ltr } from '../../shell/kit/index.ts';
import {
  type Answers,
  type BookingFormConfig,
  BookingStepIndicator,
  Choices,
  type OptionSources,
  resolveFieldOptions,
  ScheduleLines,
} from '../public-booking/index.ts';
import { PreviewField } from './PreviewField.tsx';
import { PreviewPayment } from './PreviewPayment.tsx';

const PREVIEW_STEPS = ['student_info', 'subject', 'group', 'payment'] as const;
const HEADINGS = [
  null,
  'form_builder.select_subject',
  'form_builder.select_group',
  'form_builder.payment_step',
] as const;

interface FormPreviewProps {
  /** While hidden, the preview keeps its answers, but returns to the first step. */
  shown: boolean;
  draft: BookingFormConfig;
  grades: OptionSources['grades'];
}

export function FormPreview({ shown, draft, grades }: FormPreviewProps) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const [index, setIndex] = useState(0);
  const [answers, setAnswers] = useState<Answers>({});
  const [subjectId, setSubjectId] = useState('');
  const [groupId, setGroupId] = useState('');
  const subjects = useOperation(
    () => (shown ? api.subjects.listPublic({ asShown: true }) : undefined),
    [shown],
    {
      silent: true,
    },
  );
  const groups = useOperation(() => (subjectId ? api.groups.list({ subjectId }) : undefined), [subjectId], {
    silent: true,
  });

  if (!shown && index > 0) setIndex(0);
  if (!shown) return null;

  const sources = { grades, subjects: subjects.data ?? [] };
  const loading = <LoadingState label={t('form_builder.loading_subjects')} />;
  const steps = {
    student_info: draft.fields.map(field => (
      <PreviewField
        key={field.id}
        field={{ ...field, required: field.required && draft.advancedSettings.markRequired }}
        hideLabel={!draft.advancedSettings.showLabels}
        options={resolveFieldOptions(field, sources, language)}
        answer={answers[field.id]}
        onAnswer={answer => setAnswers({ ...answers, [field.id]: answer })}
      />
    )),
    subject: subjects.loading ? (
      loading
    ) : (
      <Choices
        items={namesApart(sources.subjects)}
        value={subjectId}
        onChange={id => {
          setSubjectId(id);
          setGroupId('');
        }}
        empty={t('form_builder.no_subjects')}
      />
    ),
    group: groups.loading ? (
      loading
    ) : (
      <Choices
        items={namesApart(groups.data ?? []).toSorted(orderBy(({ name }) => name))}
        value={groupId}
        onChange={setGroupId}
        empty={t(subjectId ? 'form_builder.no_groups_for_subject' : 'form_builder.select_subject_first')}
      >
        {group => <ScheduleLines lines={weeklyPlaces(group)} />}
      </Choices>
    ),
    payment: <PreviewPayment settings={draft.paymentSettings} />,
  };
  const heading = HEADINGS[index];
  const isLast = index === PREVIEW_STEPS.length - 1;

  return (
    <Card
      title={t('form_builder.preview_title')}
      className="min-w-0 overflow-y-auto max-xl:order-first xl:sticky xl:top-0 xl:max-h-[calc(100vh-7rem)]"
    >
      <div className="form">
        <BookingStepIndicator
          labels={PREVIEW_STEPS.map(step => t(`form_builder.step_${step}`))}
          current={index}
          onJump={setIndex}
        />
        {heading && <h3 className="font-semibold">{t(heading)}</h3>}
        {steps[PREVIEW_STEPS[index] ?? 'student_info']}
        <footer className="flex items-center justify-between border-line border-t pt-4">
          <Button disabled={index === 0} onClick={() => setIndex(index - 1)}>
            {t('form_builder.prev')}
          </Button>
          <Ltr>{`${index + 1} / ${PREVIEW_STEPS.length}`}</Ltr>
          <Button variant="soft" disabled={isLast} onClick={() => setIndex(index + 1)}>
            {t(isLast ? 'form_builder.confirm' : 'form_builder.next')}
            {!isLast && <ArrowRight />}
          </Button>
        </footer>
      </div>
    </Card>
  );
}
