import { findGap } from '../../../common/questions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Banner } from '../../shell/kit/index.ts';
import { hasClosed, type OpenExam } from './exam.ts';

interface UnfinishedWarningProps {
  exam: OpenExam;
  /** "invisible" keeps its place. Below the question cards, these would move otherwise while somebody types. */
  whenNone: 'hidden' | 'invisible';
}

/** Students get each question of a published exam as soon as it is added. */
export function UnfinishedWarning({ exam, whenNone }: UnfinishedWarningProps) {
  const { t } = useLanguage();
  if (exam.status !== 'published' || hasClosed(exam)) return null;
  const n = exam.questions.filter(question => findGap(question)).length;
  return (
    <div className={`mb-4 ${n > 0 ? '' : whenNone}`}>
      <Banner tone="warning">{t('exams.questions.incomplete.published', { n })}</Banner>
    </div>
  );
}
