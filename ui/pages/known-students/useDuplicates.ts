import { useState } from 'react';
import type { DuplicateMatch, Phones } from '../../../host/lib/students/match.ts';
import { api } from '../../shell/data/api.ts';

/** Before a student is registered: who has these phones already. Whoever goes on all the same isn't asked again. */
export function useDuplicates() {
  const [matches, setMatches] = useState<DuplicateMatch[]>();
  return {
    matches: matches ?? [],
    async find({ phone, parentPhone }: Phones) {
      const asks = !matches && (phone || parentPhone);
      const found = asks
        ? (await api.students.checkDuplicate({ phone, parentPhone, asShown: true })).matches
        : [];
      setMatches(found);
      return found.length > 0;
    },
    /** The phones have changed. */
    forget: () => setMatches(undefined),
  };
}
