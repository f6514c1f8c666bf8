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

/** The groups in which a family can get a seat now. */
export const loadOffer = () => api.subjects.listPublicTree({ asShown: true });

/** All that the form needs to open. It never fails: without one of the centre's lists it is `incomplete`. */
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
  const fields = formFieldsOf(config).map(field => withoutImpossible(field, { grades, subjects }));
  return { fields, payment: paymentOffer(config), subjects, offer, grades, needsEmail, incomplete };
}

/** A choice without options can't be made: required, it would stop every family. */
const withoutImpossible = (field: FormField, sources: OptionSources): FormField =>
  isChoice(field) && !resolveFieldOptions(field, sources, 'ar').length
    ? { ...field, required: false }
    : field;
