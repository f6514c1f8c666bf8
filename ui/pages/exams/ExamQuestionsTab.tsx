import { Layers, ListChecks } from 'lucide-react';
import { useState } from 'react';
import { type QuestionInput, sumOfMarks } from '../../../common/questions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { Button, Card, EmptyState } from '../../shell/kit/index.ts';
import { MathHint, QuestionList, type SetQuestions } from '../questions/index.ts';
import { BankQuestionPicker } from './BankQuestionPicker.tsx';
import type { OpenExam } from './exam.ts';
import { UnfinishedWarning } from './UnfinishedWarning.tsx';

/** If pasting fails halfway, the next try doesn't add the first questions again. */
const alreadyAdded = new WeakSet<QuestionInput>();

interface ExamQuestionsTabProps {
  exam: OpenExam;
  setQuestions: SetQuestions;
  reload: () => Promise<void>;
}

export function ExamQuestionsTab({ exam, setQuestions, reload }: ExamQuestionsTabProps) {
  const { t } = useLanguage();
  const { id, questions } = exam;
  const [picking, setPicking] = useState(false);

  async function addPasted(pasted: QuestionInput[]) {
    for (const question of pasted.filter(question => !alreadyAdded.has(question))) {
      const added = await api.exams.addQuestion(id, question);
      alreadyAdded.add(question);
      setQuestions(list => [...list, added]);
    }
  }

  return (
    <div className="space-y-4">
      <Card>
        <p className="mb-1 text-ink-2">
          {t('exams.questions.total_marks')}:{' '}
          <b className="font-semibold text-ink">{sumOfMarks(questions)}</b> · {t('exams.questions.count')}:{' '}
          <b className="font-semibold text-ink">{questions.length}</b>
        </p>
        <MathHint />
      </Card>
      {questions.length === 0 && (
        <Card>
          <EmptyState
            icon={ListChecks}
            title={t('exams.questions.empty_title')}
            description={t('exams.questions.empty_body')}
          />
        </Card>
      )}
      <QuestionList
        source="exam"
        parentId={id}
        questions={questions}
        setQuestions={setQuestions}
        papers={exam.papers}
        onPaste={addPasted}
      >
        <Button icon={Layers} onClick={() => setPicking(true)}>
          {t('exams.questions.add_from_bank')}
        </Button>
      </QuestionList>
      <UnfinishedWarning exam={exam} whenNone="invisible" />
      {picking && <BankQuestionPicker exam={exam} onInserted={reload} onClose={() => setPicking(false)} />}
    </div>
  );
}
