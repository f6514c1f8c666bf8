import { createContext, useContext } from 'react';

/** The centre's wording: "groups" and "teachers" for a school, "sections" and "doctors" for a university. */
export const VerticalContext = createContext({
  vertical: 'school' as 'school' | 'academic',
  isAcademic: false,
  summary: null as VerticalSummary | null,
  loading: false,
  reload: async () => {},
});

type VerticalSummary = Awaited<ReturnType<typeof import('../data/api.ts').api.tenants.getVertical>>;

export const useVertical = () => useContext(VerticalContext);
