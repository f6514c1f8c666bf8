import type { ScreenSettings } from '../../../host/settings.ts';

const page = document.querySelector<HTMLMetaElement>('meta[name="morvelo-settings"]');

/** Settings that the host writes into the page. */
export const { LIST_SEPARATOR, ...addresses }: ScreenSettings = JSON.parse(page?.content ?? '{}');
