import { useState } from 'react';
import type { DuplicateMatch, Phones } from '../../../host/lib/students/match.ts';
import { api } from '../../shell/data/api.ts';

/** Warns once if a new student's phones are known. Submitting again registers the student. */
export function useDuplicates() {
  const [matches, setMatches] = useState<DuplicateMatch[]>();
  return {
    matches: matches ?? [],
    async find({ phone, parentPhone }: Phones) {
      const asks = !matches && (phone || parentPhone);
      const found = asks ? (await api.students.checkDuplicate({ phone, parentPhone })).matches : [];
      setMatches(found);
      return found.length > 0;
    },
    /** Call it when the phones change. */
    forget: () => setMatches(undefined),
  };
}
