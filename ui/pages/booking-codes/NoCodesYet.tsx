import type { ReactNode } from 'react';
import { NavLink } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Banner } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { loadFormConfig, paymentOffer, type StoredFormConfig } from '../public-booking/index.ts';

interface NoCodesYetProps {
  /** Where the page has them already: the booking form as it is stored, and whether there is a valid code. */
  known?: { config: StoredFormConfig | null; hasCodes?: boolean };
  /** How the page itself switches the codes off. Elsewhere a link leads there. */
  switchOff?: ReactNode;
}

/** For a page that has a list below the warning, and loads this along with it: the list would move under a press. */
export async function loadCodeState() {
  const hasCodes = api.bookingCodes.anyUsable().catch(() => undefined);
  return { config: await loadFormConfig(), hasCodes: await hasCodes };
}

/**
 * Stands wherever the booking link is handed out: families who can pay by nothing but a prepaid code can't book
 * until there is one.
 */
export function NoCodesYet({ known, switchOff }: NoCodesYetProps) {
  const t = useVerticalT();
  const { has } = useAuthz();
  const isKnown = known !== undefined;
  const loaded = useOperation(() => (isKnown ? undefined : loadCodeState()), [isKnown], { silent: true });
  const { config, hasCodes } = known ?? loaded.data ?? {};
  if (config === undefined || hasCodes !== false) return null;
  if (paymentOffer(config).methods.join() !== 'booking_code') return null;

  const offLink = (
    <NavLink to={PAGES.forms.to} className="btn btn-outline btn-sm">
      {t('booking_codes.none_yet.switch_off')}
    </NavLink>
  );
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
          {has('settings.manage') && (switchOff ?? offLink)}
        </>
      }
    >
      {t('booking_codes.none_yet.body')}
    </Banner>
  );
}
