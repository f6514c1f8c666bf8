import type { PageRoute, Slots } from './shell/layout/domain.ts';

/** Each domain lists its own pages, so that a new one changes no file of another. */
const domains = Object.values(
  import.meta.glob<{ routes?: PageRoute[]; slots?: Slots }>('./pages/*/routes.ts', { eager: true }),
);

export const routes = domains.flatMap(domain => domain.routes ?? []);

export const slots: Slots = Object.assign({}, ...domains.map(domain => domain.slots));
