/** Used unless the settings file or the environment has another value. */
const DEFAULT_SETTINGS = {
  CONTROL_SERVICE_URL: 'https://control.morvelo.example',
  PUBLIC_APP_BASE_URL: 'https://app.morvelo.example',
  EXAM_PORTAL_URL: 'https://exams.morvelo.example',
  PUBLIC_SITE: 'https://www.morvelo.example',
  DOCS_URL: 'https://docs.morvelo.example',
  R2_PUBLIC_URL: 'https://files.morvelo.example',
  UPDATE_FEED_URL: 'https://updates.morvelo.example',
  MAKER_MAIL_DOMAIN: 'morvelo.example',
  SUPPORT_EMAIL: 'support@morvelo.example',
  WHATSAPP_GATEWAY_URL: 'https://api.ultramsg.com',
  ZOOM_OAUTH_URL: 'https://zoom.us',
  ZOOM_API_URL: 'https://api.zoom.us/v2',
  MICROSOFT_LOGIN_URL: 'https://login.microsoftonline.com',
  MICROSOFT_GRAPH_URL: 'https://graph.microsoft.com/v1.0',
};

type AddressSetting = keyof typeof DEFAULT_SETTINGS;

/** Without trailing slashes. */
export function addressSetting(name: AddressSetting): string {
  return (process.env[name]?.trim() || DEFAULT_SETTINGS[name]).replace(/\/+$/, '');
}

/** Sent to the screens in the head of their page. */
export type ScreenSettings = Record<AddressSetting | 'LIST_SEPARATOR', string>;

/** `listSeparator`: what spreadsheet programs on this computer expect between the cells of a CSV file. */
export function screenSettings(listSeparator = ','): ScreenSettings {
  const names = Object.keys(DEFAULT_SETTINGS) as AddressSetting[];
  const addresses = names.map(name => [name, addressSetting(name)]);
  return { ...Object.fromEntries(addresses), LIST_SEPARATOR: listSeparator };
}
