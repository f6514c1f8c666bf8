import { createContext, useContext } from 'react';

/** Tutoring centres speak of groups and teachers, university teachers of sections and doctors. */
export const VerticalContext = createContext({
  vertical: 'school' as 'school' | 'academic',
  isAcademic: false,
  summary: null as VerticalSummary | null,
  loading: false,
  reload: async () => {},
});

type VerticalSummary = Awaited<ReturnType<typeof import('../data/api.ts').api.tenants.getVertical>>;

export const useVertical = () => useContext(VerticalContext);
