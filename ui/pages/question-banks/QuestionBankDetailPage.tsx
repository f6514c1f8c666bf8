import { useCallback, useEffect } from 'react';
import { useNavigate, useParams } from 'react-router-dom';
import { toast } from 'sonner';
import type { QuestionBank } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAutoSave } from '../../shell/data/auto-save.ts';
import { type Drafts, useDrafts } from '../../shell/data/drafts.tsx';
import { useOperation } from '../../shell/data/operations.ts';
import { BackButton, Card, Field, FieldRow, Input, PageHeader, Textarea } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { MathHint, type Question, QuestionList, type SetQuestions } from '../questions/index.ts';

const HEADER_SAVE_DELAY_MS = 500;

async function loadBank(
  id: string,
  drafts: Drafts,
): Promise<{ bank: QuestionBank | null; questions: Question[] }> {
  await drafts.settled();
  const [bank, questions] = await Promise.all([api.questionBanks.get(id), api.bankQuestions.list(id)]);
  return { bank, questions };
}

export default function QuestionBankDetailPage() {
  const { id = '' } = useParams();
  const { t } = useLanguage();
  const navigate = useNavigate();
  const drafts = useDrafts();
  const loaded = useOperation(() => loadBank(id, drafts), [id, drafts]);
  const { data, setData, reload } = loaded;
  const setQuestions: SetQuestions = useCallback(
    change => setData(last => ({ ...last, questions: change(last.questions) })),
    [setData],
  );

  const isGone = data?.bank === null;
  useEffect(() => {
    if (!isGone) return;
    toast.error(t('question_banks.not_found'));
    navigate('/question-banks', { replace: true });
  }, [isGone, navigate, t]);

  if (!data?.bank) return <Pending operation={loaded} back={<BackButton to="/question-banks" />} />;
  return (
    <>
      <BankHeader bank={data.bank} count={data.questions.length} />
      <QuestionList
        source="bank"
        parentId={id}
        questions={data.questions}
        setQuestions={setQuestions}
        onPaste={questions => api.bankQuestions.bulkCreate(id, questions).then(reload)}
      />
    </>
  );
}

function BankHeader({ bank, count }: { bank: QuestionBank; count: number }) {
  const { t } = useLanguage();
  const { values, bind } = useAutoSave({
    id: bank.id,
    parentId: bank.id,
    stored: { name: bank.name, nameAr: bank.nameAr ?? '', description: bank.description ?? '' },
    delayMs: HEADER_SAVE_DELAY_MS,
    save: typed => api.questionBanks.update(bank.id, typed),
  });
  return (
    <>
      <PageHeader
        icon={PAGES.questionBanks.icon}
        tone={PAGES.questionBanks.accent}
        title={<bdi>{values.name || t('question_banks.untitled')}</bdi>}
        subtitle={t('question_banks.detail_subtitle', { n: count })}
        actions={<BackButton to="/question-banks" />}
      />
      <Card>
        <div className="form">
          <FieldRow>
            <Field label={t('question_banks.form.name')}>
              <Input {...bind('name')} dir="auto" />
            </Field>
            <Field label={t('question_banks.form.name_ar')}>
              <Input {...bind('nameAr')} dir="rtl" />
            </Field>
          </FieldRow>
          <Field label={t('question_banks.form.description')}>
            <Textarea {...bind('description')} rows={2} />
          </Field>
          {count > 0 && <MathHint />}
        </div>
      </Card>
    </>
  );
}
