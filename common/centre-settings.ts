import { isRecord } from './input.ts';

export const DEFAULT_SETTINGS_KEY = 'default';
export const WHATSAPP_SETTINGS_KEY = 'whatsapp_integration';
export const DEFAULT_FORM_KEY = 'booking_form';

/** What the Settings page starts from. The host applies none of it: each reader has a fallback of its own. */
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

  // Carried for the other programs that share the record. WhatsApp has a record of its own.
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

/** The switch alone sends no mail. */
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
  /** A switch counts as on unless it is false. */
  events: { lesson_cancelled: boolean; lesson_rescheduled: boolean };
};

/** A record is stored as it was given, so any of its fields may be missing. */
export type SettingsRecord<Key extends string = typeof DEFAULT_SETTINGS_KEY> =
  Key extends typeof DEFAULT_SETTINGS_KEY
    ? Partial<CenterSettings>
    : Key extends typeof WHATSAPP_SETTINGS_KEY
      ? Partial<WhatsAppSettings>
      : Record<string, unknown>;

/** They are secret in whichever record they stand. */
export const SECRET_SETTING_KEYS = [
  'smtpPassword',
  'whatsappApiKey',
  'smsApiKey',
  'externalIntegrationApiKey',
  'externalIntegrationConfigJson',
  'token',
];

export const REDACTED = '__redacted__';

/**
 * A copy as it is stored and used: a blank pasted behind the mail server's name would stop all mail. Only a password
 * may mean it.
 */
export function withoutOuterBlanks<T>(record: T): T {
  if (!isRecord(record)) return record;
  const trimmed = Object.entries(record).map(([name, value]) => [
    name,
    typeof value === 'string' && name !== 'smtpPassword' ? value.trim() : value,
  ]);
  return Object.fromEntries(trimmed) as T;
}

/** A copy that tells which secrets are set, but not what they are. */
export function redactSecrets<T>(value: T): T {
  if (!isRecord(value)) return value;
  const set = SECRET_SETTING_KEYS.filter(name => typeof value[name] === 'string' && value[name] !== '');
  return { ...value, ...Object.fromEntries(set.map(name => [name, REDACTED])) };
}

/** How many minutes before an online lesson its link can be sent. */
export const LEAD_TIME = { min: 15, max: 240, step: 5 };
