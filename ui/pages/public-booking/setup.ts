import { api } from '../../shell/data/api.ts';
import { paymentOffer } from './booking.ts';
import { loadFormConfig } from './form-config.service.ts';
import {
  type FormField,
  formFieldsOf,
  isChoice,
  type OptionSources,
  resolveFieldOptions,
} from './form-config.ts';

export type FormSetup = Awaited<ReturnType<typeof loadFormSetup>>;

/** The groups that families can book now, by teacher and subject. */
export const loadOffer = () => api.subjects.listPublicTree({ asShown: true });

/** Never fails: a list that can't be loaded is empty, and the result `incomplete`. */
export async function loadFormSetup() {
  let incomplete = false;
  const orNothing = <T>(list: Promise<T[]>) =>
    list.catch((): T[] => {
      incomplete = true;
      return [];
    });
  const [config, subjects, offer, grades, needsEmail] = await Promise.all([
    loadFormConfig(),
    orNothing(api.subjects.listPublic({ asShown: true })),
    orNothing(loadOffer()),
    orNothing(api.grades.list()),
    api.settings.get().then(
      settings => Boolean(settings?.bookingEmailOtpRequired),
      () => false,
    ),
  ]);
  const fields = formFieldsOf(config).map(field => optionalIfEmpty(field, { grades, subjects }));
  return { fields, payment: paymentOffer(config), subjects, offer, grades, needsEmail, incomplete };
}

/** A required question without options would stop every family. */
const optionalIfEmpty = (field: FormField, sources: OptionSources): FormField =>
  isChoice(field) && !resolveFieldOptions(field, sources, 'ar').length
    ? { ...field, required: false }
    : field;
