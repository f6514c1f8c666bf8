import { isRecord } from './input.ts';

export const DEFAULT_SETTINGS_KEY = 'default';
export const WHATSAPP_SETTINGS_KEY = 'whatsapp_integration';
export const DEFAULT_FORM_KEY = 'booking_form';

/** Shown on the Settings page for what isn't stored. The host doesn't use them: each reader has its own fallback. */
export const SETTINGS_DEFAULTS = {
  defaultCountryCode: '+20',
  timezone: 'Africa/Cairo',
  dateFormat: 'MMM dd, yyyy',
  phoneMinLength: 10,
  phoneMaxLength: 15,

  attendanceFingerprintCooldownMinutes: 30,
  attendanceRequireSessionCode: false,
  attendanceLateThresholdMinutes: 15,
  attendanceGeofenceEnabled: false,
  attendanceGeofenceLat: null as number | null,
  attendanceGeofenceLng: null as number | null,
  attendanceGeofenceRadiusMeters: 200,
  attendanceGeofenceMode: 'flag' as 'flag' | 'block',

  bookingEmailOtpRequired: false,
  adminEmail: '',
  onlineReminderLeadTimeMinutes: 60,
  onlineFinalReminderEnabled: true,

  paymentsEnabled: false,
  currency: 'EGP',
  paymentRequireConfirmation: true,
  eWalletEnabled: false,
  eWalletNumber: '',
  eWalletInstructions: '',

  // Not used here: other programs share this record. WhatsApp's settings are in `WhatsAppSettings`.
  whatsappEnabled: false,
  whatsappApiKey: '',
  whatsappEndpoint: '',
  whatsappSenderId: '',
  smsApiEnabled: false,
  smsApiKey: '',
  smsEndpoint: '',
  smsSenderId: '',
  externalIntegrationEnabled: false,
  externalIntegrationName: '',
  externalIntegrationEndpoint: '',
  externalIntegrationApiKey: '',
  externalIntegrationConfigJson: '',

  smtpEnabled: false,
  smtpHost: '',
  smtpPort: 587,
  smtpUsername: '',
  smtpPassword: '',
  smtpSecure: 'tls' as 'none' | 'ssl' | 'tls',
  smtpFromEmail: '',
  smtpFromName: '',
};

export type CenterSettings = typeof SETTINGS_DEFAULTS;

export const isMailSetUp = ({ smtpEnabled, smtpHost, smtpUsername, smtpPassword }: SettingsRecord) =>
  Boolean(smtpEnabled && smtpHost && smtpUsername && smtpPassword);

export const isWhatsAppSetUp = ({ enabled, instanceId, token }: Partial<WhatsAppSettings>) =>
  Boolean(enabled && instanceId && token);

export type WhatsAppSettings = {
  enabled: boolean;
  provider: string;
  instanceId: string;
  token: string;
  senderPhone: string;
  /** A missing one counts as on. */
  events: { lesson_cancelled: boolean; lesson_rescheduled: boolean };
};

/** Any field may be missing: records are stored as they were sent. */
export type SettingsRecord<Key extends string = typeof DEFAULT_SETTINGS_KEY> =
  Key extends typeof DEFAULT_SETTINGS_KEY
    ? Partial<CenterSettings>
    : Key extends typeof WHATSAPP_SETTINGS_KEY
      ? Partial<WhatsAppSettings>
      : Record<string, unknown>;

/** Secret in every settings record. */
export const SECRET_SETTING_KEYS = [
  'smtpPassword',
  'whatsappApiKey',
  'smsApiKey',
  'externalIntegrationApiKey',
  'externalIntegrationConfigJson',
  'token',
];

export const REDACTED = '__redacted__';

/** Trims all texts, since a blank pasted after the mail server's name would stop all mail. A password is kept as it is. */
export function withoutOuterBlanks<T>(record: T): T {
  if (!isRecord(record)) return record;
  const trimmed = Object.entries(record).map(([name, value]) => [
    name,
    typeof value === 'string' && name !== 'smtpPassword' ? value.trim() : value,
  ]);
  return Object.fromEntries(trimmed) as T;
}

/** A copy in which every secret that is set reads `REDACTED`. */
export function redactSecrets<T>(value: T): T {
  if (!isRecord(value)) return value;
  const set = SECRET_SETTING_KEYS.filter(name => typeof value[name] === 'string' && value[name] !== '');
  return { ...value, ...Object.fromEntries(set.map(name => [name, REDACTED])) };
}

/** When the link of an online lesson is sent, in minutes before it begins. */
export const LEAD_TIME = { min: 15, max: 240, step: 5 };
