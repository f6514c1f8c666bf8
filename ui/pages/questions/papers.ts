import { useLanguage } from '../../shell/contexts/language.tsx';
import { useConfirm } from '../../shell/kit/index.ts';
import { CALLS, type Source } from './sources.ts';

type Change = 'marks' | 'kind' | 'deletion' | 'essay_deletion';

/** The papers that students have handed in: whoever changes what they were marked by is asked first. */
export function usePapers(parentId: string, source: Source = 'exam') {
  const { t } = useLanguage();
  const confirm = useConfirm();

  /** What a change does to them; nothing where there are none. */
  async function effectOf(change: Change) {
    const n = await CALLS[source].papers(parentId);
    return n > 0 ? t(`exams.papers.${change}`, { n }) : '';
  }

  async function mayChange(change: Change) {
    const body = await effectOf(change);
    const asked = { title: t('exams.papers.title'), body, confirmText: t('exams.papers.change') };
    return !body || confirm({ ...asked, dangerous: true, careful: true });
  }

  return { effectOf, mayChange };
}
