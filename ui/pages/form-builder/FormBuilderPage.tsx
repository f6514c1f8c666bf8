import { Check, Eye, EyeOff, Link, Plus, Save } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { NavLink } from 'react-router-dom';
import { now } from '../../../common/clock.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { bookingPageUrl } from '../../shell/display/links.ts';
import {
  Banner,
  Button,
  Card,
  CopyButton,
  cx,
  IconTile,
  once,
  PageHeader,
  ReorderList,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import {
  DEFAULT_FORM_CONFIG,
  type FormField,
  fetchFormConfig,
  labelOf,
  readCachedFormConfig,
  saveFormConfig,
} from '../public-booking/index.ts';
import { asksForSampleNumber, type Editing, lacksOptions, toDraft } from './draft.ts';
import { FieldEditorCard } from './FieldEditorCard.tsx';
import { FormPreview } from './FormPreview.tsx';
import { AppearanceSections, PaymentMethodsCard } from './SettingsCards.tsx';

const SAVED_SHOWN_MS = 3000;

export default function FormBuilderPage() {
  const t = useVerticalT();
  const [previewing, setPreviewing] = useState(false);
  const [savedAt, setSavedAt] = useState(0);

  const stored = useOperation(fetchFormConfig, [], { failed: 'form_builder.load_failed', silent: true });
  const { data: grades } = useOperation(api.grades.listAll, [], { silent: true });
  // Until the stored form is loaded, a cached one is shown, which must not be saved over it.
  const isLoaded = stored.data !== undefined;
  const initial = useMemo(() => toDraft(stored.data ?? readCachedFormConfig()), [stored.data]);
  const form = useForm({
    initial,
    follows: true,
    rules: ({ fields, paymentSettings }) => ({
      fields: fields.some(lacksOptions) && 'form_builder.custom_select_validation',
      paymentSettings: asksForSampleNumber(paymentSettings) && 'form_builder.ewallet_sample',
    }),
    within: true,
    async save(_, changes) {
      const config = await saveFormConfig(initial, changes);
      stored.setData(() => config);
    },
    done: 'form_builder.save_success',
    failed: 'form_builder.save_failed',
    after: () => setSavedAt(+now()),
  });
  const editing: Editing = { draft: form.values, change: form.set };
  useEffect(() => {
    if (!savedAt) return;
    const timer = setTimeout(() => setSavedAt(0), SAVED_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [savedAt]);
  const restingLabel = savedAt ? 'form_builder.saved' : 'form_builder.save_btn';

  return (
    <>
      <PageHeader
        icon={PAGES.forms.icon}
        tone={PAGES.forms.accent}
        title={t('form_builder.title')}
        subtitle={t('form_builder.subtitle')}
        actions={
          <>
            <Button icon={previewing ? EyeOff : Eye} onClick={() => setPreviewing(!previewing)}>
              {t(previewing ? 'form_builder.hide_preview' : 'form_builder.show_preview')}
            </Button>
            <Button
              variant="primary"
              icon={savedAt ? Check : Save}
              className={cx(savedAt > 0 && 'bg-success-soft text-success-ink')}
              busy={form.busy}
              disabled={!isLoaded}
              onClick={form.submit}
            >
              {t(form.busy ? 'form_builder.saving' : restingLabel)}
            </Button>
          </>
        }
      />
      <Pending operation={stored} placeholder={null} />
      <PublicAddress />
      <div className={cx('grid items-start gap-4', previewing && 'xl:grid-cols-[3fr_2fr]')}>
        <fieldset disabled={!isLoaded} className="flex min-w-0 flex-col gap-4">
          <QuestionsCard {...editing} hasNoGrades={grades?.length === 0} />
          <PaymentMethodsCard {...editing} />
          <AppearanceSections {...editing} />
        </fieldset>
        <FormPreview shown={previewing} draft={form.values} grades={grades ?? []} />
      </div>
    </>
  );
}

function PublicAddress() {
  const t = useVerticalT();
  const { language } = useLanguage();
  const { data: tenant } = useOperation(api.tenants.getCurrent, [], { silent: true });
  if (!tenant?.slug) return null;
  const address = bookingPageUrl(tenant.slug);
  return (
    <section className="card flex items-center gap-3 p-4">
      <IconTile icon={Link} />
      <div className="flex min-w-0 flex-1 flex-col items-start">
        <p className="hint">{t('public_link.url_label')}</p>
        <p className="code max-w-full truncate" dir="ltr" title={address}>
          {address}
        </p>
      </div>
      {/* Opens the form in this window, since families can also fill it in at the desk. */}
      <NavLink to={`/booking?lang=${language}`} className="btn btn-ghost btn-sm">
        {t('form_builder.open_form')}
      </NavLink>
      <CopyButton value={address} silent />
    </section>
  );
}

function QuestionsCard({ draft: { fields }, change, hasNoGrades }: Editing & { hasNoGrades: boolean }) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const { isAcademic } = useVertical();
  const setFields = (next: FormField[]) => change({ fields: next });
  const [addedId, setAddedId] = useState<string>();

  function add(field: FormField) {
    setFields([...fields, field]);
    setAddedId(field.id);
  }
  const isRequired = (essential: string) => fields.some(({ id, required }) => id === essential && required);
  // A university's messages go to the student's own number if there is none of a parent.
  const asksForPhone = isRequired('field_parent') || (isAcademic && isRequired('field_phone'));
  const addOwn = () =>
    add({
      id: `field_${+now()}`,
      type: 'text',
      label: t('form_builder.default_new_field'),
      labelAr: t('form_builder.default_new_field_ar'),
      required: false,
    });
  // Only these fill in the student's record, not questions that are written anew.
  const deleted = DEFAULT_FORM_CONFIG.fields.filter(({ id }) => fields.every(field => field.id !== id));

  return (
    <Card
      title={t('form_builder.student_fields')}
      description={t('form_builder.student_fields_desc')}
      actions={
        <Button icon={Plus} onClick={once(addOwn)}>
          {t('form_builder.add_field')}
        </Button>
      }
    >
      {(!isRequired('field_name') || !asksForPhone) && (
        <div className="mb-3 grid gap-2">
          {!isRequired('field_name') && <Banner tone="warning">{t('form_builder.without_name')}</Banner>}
          {!asksForPhone && <Banner tone="warning">{t('form_builder.without_parent')}</Banner>}
        </div>
      )}
      <ReorderList items={fields} onReorder={setFields}>
        {(field, index) => (
          <FieldEditorCard
            field={field}
            autoFocus={field.id === addedId}
            hasNoGrades={hasNoGrades}
            onChange={changed => setFields(fields.with(index, changed))}
            onDelete={() => setFields(fields.toSpliced(index, 1))}
          />
        )}
      </ReorderList>
      {deleted.length > 0 && (
        <div className="mt-3 flex flex-wrap gap-2">
          {deleted.map(field => (
            <Button key={field.id} size="sm" icon={Plus} onClick={once(() => add(field))}>
              {labelOf(field, language)}
            </Button>
          ))}
        </div>
      )}
    </Card>
  );
}
