import { Wallet } from 'lucide-react';
import { NavLink } from 'react-router-dom';
import { searcher } from '../../../common/search.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useOperation } from '../../shell/data/operations.ts';
import { plainOptions } from '../../shell/data/options.ts';
import { isolated } from '../../shell/display/format.ts';
import {
  Banner,
  Card,
  Field,
  FieldRow,
  Input,
  PhoneInput,
  Select,
  StatusBadge,
  SwitchRow,
} from '../../shell/kit/index.ts';
import { loadFormConfig, paymentOffer } from '../public-booking/index.ts';
import type { SettingsDraft } from './draft.ts';
import { Frame, Section } from './Section.tsx';

const CURRENCIES = plainOptions('EGP', 'USD', 'EUR');

export function PaymentGatesCard({ draft }: { draft: SettingsDraft }) {
  const { t } = useLanguage();
  const { paymentsEnabled, eWalletEnabled } = draft.values;
  const walletOff = !paymentsEnabled || !eWalletEnabled;
  const form = useOperation(() => loadFormConfig().then(paymentOffer), [], { silent: true });

  return (
    <Card
      icon={Wallet}
      title={t('settings.payment_gates.title')}
      description={t('settings.payment_gates.description')}
    >
      <Section>
        <Frame>
          <SwitchRow
            label={
              <>
                {t('settings.payment_gates.payments')} <SettingsBadge enabled={paymentsEnabled} />
              </>
            }
            hint={t('settings.payment_gates.payments_help')}
            {...draft.bindChecked('paymentsEnabled')}
          />
        </Frame>
        <FieldRow>
          <Field label={t('settings.payment_gates.currency')} hint={t('settings.not_applied')}>
            <Select
              {...draft.bind('currency')}
              options={CURRENCIES}
              placeholder={t('settings.payment_gates.select_currency')}
            />
          </Field>
          <Frame>
            <SwitchRow
              label={t('settings.payment_gates.require_confirmation')}
              hint={t('settings.payment_gates.require_confirmation_help')}
              {...draft.bindChecked('paymentRequireConfirmation')}
            />
          </Frame>
        </FieldRow>
        {paymentsEnabled && !eWalletEnabled && form.data?.methods.includes('e_wallet') === false && (
          <Banner tone="warning">{t('settings.payment_gates.warning_no_method')}</Banner>
        )}
      </Section>
      <Section title={t('settings.payment_gates.methods_title')}>
        <Frame>
          <SwitchRow
            label={
              <>
                {t('settings.payment_gates.e_wallet.title')} <SettingsBadge enabled={eWalletEnabled} />
              </>
            }
            hint={t('settings.payment_gates.e_wallet.description')}
            disabled={!paymentsEnabled}
            {...draft.bindChecked('eWalletEnabled')}
          />
          <FieldRow>
            <Field label={t('settings.payment_gates.e_wallet.number_label')}>
              <PhoneInput {...draft.bind('eWalletNumber')} placeholder="+20xxxxxxxxxx" disabled={walletOff} />
            </Field>
            <Field label={t('settings.payment_gates.e_wallet.instructions_label')}>
              <Input
                {...draft.bind('eWalletInstructions')}
                placeholder={t('settings.payment_gates.e_wallet.instructions_placeholder')}
                disabled={walletOff}
              />
            </Field>
          </FieldRow>
        </Frame>
        {draft.stored.paymentsEnabled && draft.stored.eWalletEnabled && form.data && (
          <BookingFormWarning offer={form.data} number={draft.stored.eWalletNumber} />
        )}
        <Banner tone="info">{t('settings.payment_gates.best_practice_note')}</Banner>
      </Section>
    </Card>
  );
}

/** Families read the number in the booking form, which has its own switch and text for the e-wallet. */
function BookingFormWarning({ offer, number }: { offer: ReturnType<typeof paymentOffer>; number: string }) {
  const { t } = useLanguage();
  const { methods, instructions } = offer;
  const isOn = methods.includes('e_wallet');
  if (isOn && searcher(number)(instructions)) return null;
  return (
    <Banner
      tone="warning"
      action={
        <NavLink to="/forms" className="btn btn-outline btn-sm">
          {t(`settings.payment_gates.e_wallet.${isOn ? 'correct_in_forms' : 'open_forms'}`)}
        </NavLink>
      }
    >
      {isOn
        ? t('settings.payment_gates.e_wallet.other_in_form', { number: isolated(number) })
        : t('settings.payment_gates.e_wallet.off_in_form')}
    </Banner>
  );
}

function SettingsBadge({ enabled }: { enabled: boolean }) {
  const { t } = useLanguage();
  return (
    <StatusBadge variant={enabled ? 'success' : 'neutral'} className="ms-1">
      {t(enabled ? 'settings.badges.enabled' : 'settings.badges.disabled')}
    </StatusBadge>
  );
}
