import type { PageRoute, Slots } from './shell/layout/domain.ts';

/** Every family names its own pages, so that adding one changes no file of another. */
const families = Object.values(
  import.meta.glob<{ routes?: PageRoute[]; slots?: Slots }>('./pages/*/routes.ts', { eager: true }),
);

export const routes = families.flatMap(family => family.routes ?? []);

export const slots: Slots = Object.assign({}, ...families.map(family => family.slots));
