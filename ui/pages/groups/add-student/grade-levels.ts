import { useEffect, useState } from 'react';
import { api } from '../../../shell/data/api.ts';

/** The names of the active grades, loaded when they are `wanted`, and again if there were none. */
export function useGradeLevels(wanted: boolean) {
  const [names, setNames] = useState<string[]>();
  const isDue = wanted && !names?.length;
  useEffect(() => {
    if (!isDue) return;
    api.grades.list().then(
      levels => setNames(levels.filter(({ status }) => status === 'active').map(({ name }) => name)),
      () => {}, // a student can be registered without a grade
    );
  }, [isDue]);
  return names;
}
