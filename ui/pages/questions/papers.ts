import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useConfirm } from '../../shell/kit/index.ts';

/** The number of papers that the user knows of. The host refuses a change if there are more. */
interface Seen {
  papers: number;
}

/** Asks before a change that would mark papers again, and adds `note`. `known` is the number of papers handed in. */
export function usePapers(known: number, note = '') {
  const { t } = useLanguage();
  const confirm = useConfirm();

  const ask = (n: number) =>
    confirm({
      title: t('exams.papers.title'),
      body: `${t('exams.papers.body', { n })} ${note}`,
      confirmText: t('exams.papers.change'),
      dangerous: true,
      careful: true,
      midWriting: true,
    });

  /**
   * Sends without asking first: if there are papers, the host refuses and says how many. Returns false if the user
   * declines.
   */
  async function change<R>(send: (seen: Seen) => Promise<R>, papers = 0): Promise<R | false> {
    if (papers > 0 && !(await ask(papers))) return false;
    try {
      return await send({ papers });
    } catch (failure) {
      const { reason, details } = failure as CallFailure;
      if (reason !== 'papers_came') throw failure;
      return change(send, (details as { count: number }).count);
    }
  }

  return { seen: { papers: known }, change };
}
