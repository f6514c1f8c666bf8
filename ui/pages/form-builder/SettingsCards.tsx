import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { NavLink } from 'react-router-dom';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useCenterSettings } from '../../shell/data/centre-settings.ts';
import { fieldsOver } from '../../shell/data/form.ts';
import { Banner, Card, Field, SwitchRow, Textarea } from '../../shell/kit/index.ts';
import { MethodName } from '../public-booking/index.ts';
import { asksForSampleNumber, type Editing } from './draft.ts';

export function PaymentMethodsCard({ draft: { paymentSettings }, change }: Editing) {
  const t = useVerticalT();
  const { bind, bindChecked } = fieldsOver(paymentSettings, changes =>
    change({ paymentSettings: { ...paymentSettings, ...changes } }),
  );
  return (
    <Card title={t('form_builder.payment_title')} description={t('form_builder.payment_desc')}>
      <div className="form">
        <SwitchRow
          {...bindChecked('bookingCodeEnabled')}
          label={<MethodName method="booking_code">{t('form_builder.code_title')}</MethodName>}
          hint={t('form_builder.code_desc')}
        />
        <hr className="border-line" />
        <SwitchRow
          {...bindChecked('eWalletEnabled')}
          label={<MethodName method="e_wallet">{t('form_builder.ewallet_title')}</MethodName>}
          hint={t('form_builder.ewallet_desc')}
        />
        {paymentSettings.eWalletEnabled && <UncheckedPayments />}
        {paymentSettings.eWalletEnabled && (
          <Field
            label={t('form_builder.ewallet_instructions')}
            error={asksForSampleNumber(paymentSettings) && t('form_builder.ewallet_sample')}
          >
            <Textarea
              {...bind('eWalletInstructions')}
              rows={3}
              dir="auto"
              placeholder={t('form_builder.ewallet_instructions_placeholder')}
            />
          </Field>
        )}
      </div>
    </Card>
  );
}

/** Whether payments must be confirmed is set elsewhere, and off by default. */
function UncheckedPayments() {
  const { t } = useLanguage();
  const { settings, current } = useCenterSettings();
  const { paymentsEnabled, paymentRequireConfirmation } = settings;
  if (!current || (paymentsEnabled && paymentRequireConfirmation)) return null;
  const off = paymentsEnabled ? 'require_confirmation' : 'payments';
  return (
    <Banner
      tone="warning"
      action={
        <NavLink to="/settings?tab=paymentGates" className="btn btn-outline btn-sm">
          {t('settings.tabs.payment_gates')}
        </NavLink>
      }
    >
      {t('form_builder.ewallet_unchecked', { switch: t(`settings.payment_gates.${off}`) })}
    </Banner>
  );
}

export function AppearanceSections({ draft: { advancedSettings, customCss }, change }: Editing) {
  const { t } = useLanguage();
  const { bindChecked } = fieldsOver(advancedSettings, changes =>
    change({ advancedSettings: { ...advancedSettings, ...changes } }),
  );
  return (
    <>
      <Fold title={t('form_builder.advanced')}>
        <SwitchRow {...bindChecked('showLabels')} label={t('form_builder.show_labels')} />
        <SwitchRow {...bindChecked('markRequired')} label={t('form_builder.mark_required')} />
        <SwitchRow {...bindChecked('enableHelpText')} label={t('form_builder.tooltips')} />
      </Fold>
      <Fold title={t('form_builder.css_title')}>
        <Field label={t('form_builder.css_desc')}>
          <Textarea
            value={customCss}
            onChange={text => change({ customCss: text })}
            rows={6}
            dir="ltr"
            className="code text-left"
            placeholder={t('form_builder.css_placeholder')}
          />
        </Field>
      </Fold>
    </>
  );
}

/** The shared `name` makes one close when another opens. */
const Fold = ({ title, children }: { title: string; children: ReactNode }) => (
  <details name="appearance" className="card group">
    <summary className="flex cursor-pointer items-center justify-between rounded-lg p-4 font-semibold">
      {title}
      <ChevronDown className="group-open:rotate-180" />
    </summary>
    <div className="form px-4 pb-4">{children}</div>
  </details>
);
