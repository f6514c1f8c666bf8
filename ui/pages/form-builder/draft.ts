import {
  type BookingFormConfig,
  DEFAULT_FORM_CONFIG,
  type FormField,
  formFieldsOf,
  isChoice,
  type StoredFormConfig,
} from '../public-booking/index.ts';

/** The form as it is being edited, and the way to change it. */
export interface Editing {
  draft: BookingFormConfig;
  change: (changes: Partial<BookingFormConfig>) => void;
}

/** Settings that this version doesn't know are kept, and saved again. */
export const toDraft = (stored: StoredFormConfig | null): BookingFormConfig => ({
  fields: formFieldsOf(stored),
  paymentSettings: { ...DEFAULT_FORM_CONFIG.paymentSettings, ...stored?.paymentSettings },
  customCss: typeof stored?.customCss === 'string' ? stored.customCss : '',
  advancedSettings: { ...DEFAULT_FORM_CONFIG.advancedSettings, ...stored?.advancedSettings },
});

export const lacksOptions = (field: FormField) =>
  isChoice(field) && (field.source ?? 'custom') === 'custom' && !field.options?.length;

/** A question that becomes a choice begins with one option; its options outlive a change back. */
export function withType(
  { source = 'custom', ...field }: FormField,
  type: FormField['type'],
  firstLabel: string,
): FormField {
  if (!isChoice({ type })) return { ...field, type };
  const first = source === 'custom' && !field.options && { options: [{ label: firstLabel, value: 'opt_1' }] };
  return { ...field, type, source, ...first };
}
