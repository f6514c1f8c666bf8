import { Upload } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Banner, Input, Radio } from '../../shell/kit/index.ts';
import type { BookingFormConfig } from '../public-booking/index.ts';

export function PreviewPayment({ settings }: { settings: BookingFormConfig['paymentSettings'] }) {
  const { t } = useLanguage();
  const [method, setMethod] = useState('code');
  const radio = (name: 'code' | 'ewallet') => (
    <Radio
      name="preview-payment"
      label={t(`form_builder.${name}_title`)}
      checked={method === name}
      onChoose={() => setMethod(name)}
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
          {radio('code')}
          <Input readOnly value="" onChange={() => {}} placeholder={placeholder} aria-label={placeholder} />
        </div>
      )}
      {settings.eWalletEnabled && (
        <div className="well form">
          {radio('ewallet')}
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
