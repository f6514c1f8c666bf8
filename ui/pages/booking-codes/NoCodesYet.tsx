import { NavLink } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Banner } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { loadFormConfig, paymentOffer, type StoredFormConfig } from '../public-booking/index.ts';

interface NoCodesYetProps {
  /** What the page has loaded already: the stored booking form, and whether any code is valid. */
  known?: { config: StoredFormConfig | null; hasCodes?: boolean };
}

/** Load it together with a list below the warning, so that the list doesn't move down under a click. */
export async function loadCodeState() {
  const hasCodes = api.bookingCodes.anyUsable().catch(() => undefined);
  return { config: await loadFormConfig(), hasCodes: await hasCodes };
}

/** Warns beside the booking link that nobody can book: codes are the only way to pay, and none is valid. */
export function NoCodesYet({ known }: NoCodesYetProps) {
  const t = useVerticalT();
  const { has } = useAuthz();
  const isKnown = known !== undefined;
  const loaded = useOperation(() => (isKnown ? undefined : loadCodeState()), [isKnown], { silent: true });
  const { config, hasCodes } = known ?? loaded.data ?? {};
  if (config === undefined || hasCodes !== false) return null;
  if (paymentOffer(config).methods.join() !== 'booking_code') return null;

  return (
    <Banner
      tone="warning"
      action={
        <>
          {has('booking_codes.create') && (
            <NavLink to={PAGES.bookingCodes.to} className="btn btn-outline btn-sm">
              {t('booking_codes.none_yet.make')}
            </NavLink>
          )}
          {has('settings.manage') && (
            <NavLink to={PAGES.forms.to} className="btn btn-outline btn-sm">
              {t('booking_codes.none_yet.switch_off')}
            </NavLink>
          )}
        </>
      }
    >
      {t('booking_codes.none_yet.body')}
    </Banner>
  );
}
