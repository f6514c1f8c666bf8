import { type TextKey, useVerticalT } from '../contexts/language.tsx';
import { type ConfirmOptions, useConfirm } from '../kit/layers/confirm.tsx';
import { type ActionOptions, refuse, useAction, useTellFailure } from './operations.ts';

/** Either made for the row, or the same for every row with the row's name below it. */
type Question<Row> =
  | { question: (row: Row) => ConfirmOptions | Promise<ConfirmOptions>; nameOf?: never }
  | { question: TextKey; nameOf: (row: Row) => string | undefined };

type DeleteOptions<Row, R> = Question<Row> &
  ActionOptions<[Row], NoInfer<R>> & {
    /** A row that other records use isn't deleted. The refusal gets their number as `{count}`. */
    usedBy?: { count: (row: Row) => number | Promise<number>; refusal: TextKey };
    remove: (row: Row) => Promise<R>;
    /** The confirmation stays open after a failure, for another try. */
    staysOnFailure?: boolean;
  };

/** An action that deletes a row for good after a confirmation. */
export function useDelete<Row, R>({
  usedBy,
  question,
  nameOf,
  remove,
  staysOnFailure,
  ...options
}: DeleteOptions<Row, R>) {
  const t = useVerticalT();
  const confirm = useConfirm();
  const tellFailure = useTellFailure(options);
  return useAction<[Row], R>(async row => {
    const count = await usedBy?.count(row);
    if (usedBy && count) refuse(usedBy.refusal, { count });

    const asked =
      typeof question === 'function' ? await question(row) : { title: t(question), body: nameOf?.(row) };
    let answer: R | false = false;
    await confirm({
      confirmText: t('common.delete'),
      dangerous: true,
      ...asked,
      async action() {
        answer = await remove(row);
      },
      onFailed: staysOnFailure ? tellFailure : undefined,
    });
    return answer;
  }, options);
}
