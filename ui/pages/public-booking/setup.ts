import { api } from '../../shell/data/api.ts';
import { paymentOffer } from './booking.ts';
import { loadFormConfig } from './form-config.service.ts';
import { formFieldsOf } from './form-config.ts';

export type FormSetup = Awaited<ReturnType<typeof loadFormSetup>>;

/** All that the form needs to open. It never fails: without the centre's lists it has nothing to offer. */
export async function loadFormSetup() {
  const [config, subjects, offer, grades, needsEmail] = await Promise.all([
    loadFormConfig(),
    api.subjects.listPublic().catch(() => []),
    api.subjects.listPublicTree().catch(() => []),
    api.grades.list().catch(() => []),
    api.settings.get().then(
      settings => Boolean(settings?.bookingEmailOtpRequired),
      () => false,
    ),
  ]);
  return { fields: formFieldsOf(config), payment: paymentOffer(config), subjects, offer, grades, needsEmail };
}
