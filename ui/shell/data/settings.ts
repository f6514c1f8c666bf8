import type { ScreenSettings } from '../../../host/settings.ts';

const page = document.querySelector<HTMLMetaElement>('meta[name="morvelo-settings"]');

/** The addresses that the host hands over with the page. */
export const settings: ScreenSettings = JSON.parse(page?.content ?? '{}');
