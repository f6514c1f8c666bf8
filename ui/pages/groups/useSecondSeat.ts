import type { CallFailure } from '../../../host/bridge.ts';
import type { OtherGroup } from '../../../host/lib/enrolment/second-seat.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { listGroups, type NamedGroup } from './other-seats.ts';

/** The new term's groups are copies, often with the same names: "سبت 4" would seem to be the old one. */
const withTerm = ({ name, semester, ...group }: OtherGroup) => ({
  ...group,
  name: semester ? `${name} · ${isolated(semester.name)}` : name,
});

/**
 * Asks whether a student is to have a second seat in a subject, once the host has refused it with
 * `SECOND_SEAT_UNCONFIRMED`. Returns what allows it, or undefined if the user cancels.
 */
export function useSecondSeat(action: 'approve' | 'confirm' | 'transfer') {
  const t = useVerticalT();
  const confirm = useConfirm();
  return async (failure: CallFailure, student = '—', group?: NamedGroup | null) => {
    const others = failure.details as OtherGroup[];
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
  };
}

/**
 * Makes a call that gives a student a seat, and repeats it with `alsoIn` if it is refused and the user wants it
 * nevertheless. Returns false if he cancels.
 */
export function useSeating(action: 'confirm' | 'transfer') {
  const ask = useSecondSeat(action);
  return async function seat<T>(
    call: (alsoIn: string[]) => Promise<T>,
    student?: string,
    group?: NamedGroup | null,
    alsoIn: string[] = [],
  ): Promise<T | false> {
    try {
      return await call(alsoIn);
    } catch (error) {
      const failure = error as CallFailure;
      if (failure.code !== 'SECOND_SEAT_UNCONFIRMED') throw failure;
      const answer = await ask(failure, student, group);
      return answer ? seat(call, student, group, answer.alsoIn) : false;
    }
  };
}
