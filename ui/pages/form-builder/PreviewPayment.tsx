import { Upload } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Banner, Input, Radio } from '../../shell/kit/index.ts';
import { type BookingFormConfig, MethodName, type PaymentMethod } from '../public-booking/index.ts';

export function PreviewPayment({ settings }: { settings: BookingFormConfig['paymentSettings'] }) {
  const { t } = useLanguage();
  const [chosen, setChosen] = useState<PaymentMethod>('booking_code');
  const radio = (method: PaymentMethod, name: string) => (
    <Radio
      name="preview-payment"
      label={<MethodName method={method}>{name}</MethodName>}
      checked={chosen === method}
      onChoose={() => setChosen(method)}
    />
  );
  const placeholder = t('form_builder.booking_code_placeholder');

  if (!settings.bookingCodeEnabled && !settings.eWalletEnabled) {
    return <Banner tone="info">{t('form_builder.enable_payment_method')}</Banner>;
  }
  return (
    <>
      {settings.bookingCodeEnabled && (
        <div className="well form">
          {radio('booking_code', t('form_builder.code_title'))}
          <Input readOnly value="" onChange={() => {}} placeholder={placeholder} aria-label={placeholder} />
        </div>
      )}
      {settings.eWalletEnabled && (
        <div className="well form">
          {radio('e_wallet', t('form_builder.ewallet_title'))}
          {settings.eWalletInstructions && (
            <p className="muted whitespace-pre-line" dir="auto">
              {settings.eWalletInstructions}
            </p>
          )}
          <p className="muted flex items-center justify-center gap-2 rounded-md border border-line-strong border-dashed p-4">
            <Upload />
            {t('form_builder.upload_receipt')}
          </p>
        </div>
      )}
    </>
  );
}
