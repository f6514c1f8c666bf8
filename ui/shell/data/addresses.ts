import type { ScreenSettings } from '../../../host/settings.ts';

const page = document.querySelector<HTMLMetaElement>('meta[name="morvelo-settings"]');

/** What the host hands over with the page. */
export const { LIST_SEPARATOR, ...addresses }: ScreenSettings = JSON.parse(page?.content ?? '{}');
