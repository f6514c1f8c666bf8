import { useRef } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useConfirm } from '../../shell/kit/index.ts';

/** What the page knows of an exam's papers, for the host to refuse a change if more have come since. */
interface Seen {
  papers: number;
}

/** Whoever changes what papers are marked by is asked first. `known` is how many have been handed in. */
export function usePapers(known: number) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const asking = useRef(false);

  async function ask(n: number) {
    asking.current = true;
    const isSure = await confirm({
      title: t('exams.papers.title'),
      body: t('exams.papers.body', { n }),
      confirmText: t('exams.papers.change'),
      dangerous: true,
      careful: true,
      midWriting: true,
    });
    asking.current = false;
    return isSure;
  }

  /** Answers false when nothing was changed. The host says how many papers there are: more may have come. */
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

  return {
    seen: { papers: known },
    change,
    /** As the window goes there is no time to ask. What is being asked stays undone. */
    changeAtOnce: async <R>(send: (seen: Seen) => Promise<R>) => !asking.current && send({ papers: known }),
  };
}
