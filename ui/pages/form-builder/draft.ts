import {
  type BookingFormConfig,
  DEFAULT_FORM_CONFIG,
  type FormField,
  formFieldsOf,
  isChoice,
  paymentOffer,
  type StoredFormConfig,
} from '../public-booking/index.ts';

export interface Editing {
  draft: BookingFormConfig;
  change: (changes: Partial<BookingFormConfig>) => void;
}

/** Keeps unknown settings, so that saving doesn't delete them. `paymentOffer` also reads the e-wallet's older names. */
export function toDraft(stored: StoredFormConfig | null): BookingFormConfig {
  const { paymentSettings, advancedSettings } = DEFAULT_FORM_CONFIG;
  const { methods, instructions } = paymentOffer(stored);
  return {
    ...stored,
    fields: formFieldsOf(stored),
    paymentSettings: {
      ...paymentSettings,
      ...stored?.paymentSettings,
      eWalletEnabled: methods.includes('e_wallet'),
      eWalletInstructions: instructions ?? paymentSettings.eWalletInstructions,
    },
    customCss: typeof stored?.customCss === 'string' ? stored.customCss : '',
    advancedSettings: { ...advancedSettings, ...stored?.advancedSettings },
  };
}

type PaymentSettings = BookingFormConfig['paymentSettings'];

/** True if the instructions still have the sample's number, to which families would send their money. */
export const asksForSampleNumber = ({ eWalletEnabled, eWalletInstructions }: PaymentSettings) =>
  eWalletEnabled && /01\dx{4,}/i.test(eWalletInstructions);

export const lacksOptions = (field: FormField) =>
  isChoice(field) && (field.source ?? 'custom') === 'custom' && !field.options?.length;

/** A new choice field gets one option. Existing options are kept if the type changes and changes back. */
export function withType(
  { source = 'custom', ...field }: FormField,
  type: FormField['type'],
  firstLabel: string,
): FormField {
  if (!isChoice({ type })) return { ...field, type };
  const first = source === 'custom' && !field.options && { options: [{ label: firstLabel, value: 'opt_1' }] };
  return { ...field, type, source, ...first };
}
