import defaults from '../../../common/default-booking-form.json' with { type: 'json' };
import type { Language } from '../../../common/texts.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';

export interface FormFieldOption {
  label: string;
  labelAr?: string;
  value: string;
}

export interface FormField {
  id: string;
  type: 'text' | 'email' | 'phone' | 'select' | 'multiSelect' | 'textarea';
  label: string;
  labelAr: string;
  required: boolean;
  /** For `select` and `multiSelect`. Missing means `custom`. */
  source?: 'custom' | 'grades' | 'subjects';
  /** Kept but ignored when another type or source is chosen. */
  options?: FormFieldOption[];
}

export interface BookingFormConfig {
  fields: FormField[];
  paymentSettings: { bookingCodeEnabled: boolean; eWalletEnabled: boolean; eWalletInstructions: string };
  customCss: string;
  advancedSettings: Record<'showLabels' | 'markRequired' | 'enableHelpText', boolean>;
}

/** Older versions stored fewer fields, and named the e-wallet after one provider. */
export type StoredFormConfig = Partial<Omit<BookingFormConfig, 'paymentSettings'>> & {
  paymentSettings?: Partial<BookingFormConfig['paymentSettings']> & {
    vodafoneCashEnabled?: boolean;
    vodafoneCashInstructions?: string;
  };
};

export const DEFAULT_FORM_CONFIG = defaults as BookingFormConfig;

export const formFieldsOf = (stored: StoredFormConfig | null) =>
  Array.isArray(stored?.fields) ? stored.fields : DEFAULT_FORM_CONFIG.fields;

export const labelOf = ({ label, labelAr }: FormField | FormFieldOption, language: Language) =>
  (language === 'ar' && labelAr) || label;

/** Keyed by field id: a list for `multiSelect`, otherwise a text. */
export type Answers = Record<string, string | string[] | undefined>;

export interface OptionSources {
  grades: { name: string }[];
  subjects: { id: string; name: string; level?: string | null }[];
}

export const isChoice = ({ type }: Pick<FormField, 'type'>) => type === 'select' || type === 'multiSelect';

export function resolveFieldOptions(
  field: FormField,
  { grades, subjects }: OptionSources,
  language: Language,
): FormFieldOption[] {
  if (!isChoice(field)) return [];
  if (field.source === 'grades') return grades.map(({ name }) => ({ label: name, value: name }));
  if (field.source === 'subjects')
    return namesApart(subjects).map(({ id, name }) => ({ label: name, value: id }));
  // Staff can delete a value, or type a price there, which several options can have.
  const taken = new Set<string>();
  return (field.options ?? []).map(option => {
    const names = [option.value, option.label, option.labelAr].flatMap(name => name || []);
    const value = names.find(name => !taken.has(name)) ?? names[0] ?? '';
    taken.add(value);
    return { label: labelOf(option, language), value };
  });
}

export const toggled = (chosen: string[], value: string) =>
  chosen.includes(value) ? chosen.filter(other => other !== value) : [...chosen, value];
