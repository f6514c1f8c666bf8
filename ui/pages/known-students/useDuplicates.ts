import { useState } from 'react';
import type { Phones } from '../../../common/phone.ts';
import type { WithSeats } from '../../../host/lib/enrolment/seats.ts';
import type { DuplicateMatch } from '../../../host/lib/students/match.ts';
import { api } from '../../shell/data/api.ts';

/** `number` if the student has the parent's number as his own, or the other way round. */
export type KnownStudent = Omit<DuplicateMatch, 'matchKind'> & {
  matchKind: DuplicateMatch['matchKind'] | 'number';
};

/** Warns once if a new student's phones are known. Submitting again registers the student. */
export function useDuplicates(shown: WithSeats = {}) {
  const [matches, setMatches] = useState<KnownStudent[]>();
  return {
    matches: matches ?? [],
    async find({ phone, parentPhone }: Phones) {
      const asks = !matches && (phone || parentPhone);
      const found = asks ? await findKnown({ phone, parentPhone }, shown) : [];
      setMatches(found);
      return found.length > 0;
    },
    /** Call it when the phones change. */
    forget: () => setMatches(undefined),
  };
}

/** Also with the numbers exchanged: lists with a single column of phones fill the students' own. */
async function findKnown({ phone, parentPhone }: Phones, shown: WithSeats): Promise<KnownStudent[]> {
  const [{ matches }, exchanged] = await Promise.all([
    api.students.checkDuplicate({ phone, parentPhone, ...shown }),
    api.students.checkDuplicate({ phone: parentPhone, parentPhone: phone, ...shown }),
  ]);
  const ids = new Set(matches.map(({ id }) => id));
  const others = exchanged.matches.filter(({ id }) => !ids.has(id));
  return [...matches, ...others.map(match => ({ ...match, matchKind: 'number' as const }))];
}
