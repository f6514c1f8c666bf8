import type { CallFailure } from '../../../host/bridge.ts';
import type { OtherGroup } from '../../../host/lib/enrolment/second-seat.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { withAnswers } from '../../shell/data/answers.ts';
import { isolated } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { listGroups, type NamedGroup } from './other-seats.ts';

/** The new term's groups are copies, often with the same names: "سبت 4" would seem to be the old one. */
const withTerm = ({ name, semester, ...group }: OtherGroup) => ({
  ...group,
  name: semester ? `${name} · ${isolated(semester.name)}` : name,
});

/**
 * Asks whether a student is to have a second seat in a subject, if that is why the host has refused it. The answer is what
 * allows it, or undefined if the user cancels.
 */
export function useSecondSeat(action: 'approve' | 'confirm' | 'transfer') {
  const t = useVerticalT();
  const confirm = useConfirm();

  async function ask(others: OtherGroup[], student = '—', group?: NamedGroup | null) {
    const isMeant = await confirm({
      title: t(`groups.second_seat.${action}_title`, {
        student: isolated(student),
        groups: listGroups(action === 'transfer' ? others.map(withTerm) : others),
      }),
      body: t(`groups.second_seat.${action}_body`, { group: group ? listGroups([group]) : '—' }),
      confirmText: t(`groups.second_seat.${action}_btn`),
      staysOpen: true,
    });
    return isMeant ? { alsoIn: others.map(({ id }) => id) } : undefined;
  }

  return ({ code, details }: CallFailure, student?: string, group?: NamedGroup | null) =>
    code === 'SECOND_SEAT_UNCONFIRMED' ? ask(details as OtherGroup[], student, group) : undefined;
}

/** Makes a call that gives a student a seat. Returns false if he would get a second one in the subject, and the user cancels. */
export function useSeating(action: 'confirm' | 'transfer') {
  const ask = useSecondSeat(action);
  return <T>(call: (alsoIn: string[]) => Promise<T>, student?: string, group?: NamedGroup | null) =>
    withAnswers(
      ({ alsoIn }: { alsoIn: string[] }) => call(alsoIn),
      { alsoIn: [] },
      refusal => ask(refusal, student, group),
    );
}
