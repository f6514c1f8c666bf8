import { Paperclip } from 'lucide-react';
import { type Ref, useState } from 'react';
import { IMAGE_ACCEPT, useImagePick } from '../../shell/data/image-upload.ts';
import { Banner, Button, DropZone, Field, FileButton, Input } from '../../shell/kit/index.ts';
import type { Booking, BookingState, PaymentMethod } from './booking.ts';
import { Choices } from './Choices.tsx';
import { MethodName } from './MethodName.tsx';
import { useFormTexts } from './texts.ts';

const MAX_PROOF_MB = 10;

const TEXTS = {
  booking_code: { title: 'bookingCode', note: 'bookingCodeNote' },
  e_wallet: { title: 'eWallet', note: 'ewalletNote' },
} as const;

interface PaymentStepProps {
  methods: PaymentMethod[];
  instructions?: string;
  form: BookingState;
}

export function PaymentStep({ methods, instructions, form }: PaymentStepProps) {
  const say = useFormTexts();
  const { method } = form.values;
  const items = methods.map(id => {
    const { title, note } = TEXTS[id];
    const name = (
      <MethodName key={id} method={id}>
        {say(title)}
      </MethodName>
    );
    return { id, name, note };
  });

  return (
    <>
      <fieldset className="min-w-0">
        <legend className="label required mb-2">{say('paymentMethod')}</legend>
        <Choices items={items} value={method} onChange={id => form.set({ method: id as PaymentMethod })}>
          {({ note }) => say(note)}
        </Choices>
      </fieldset>
      {method === 'booking_code' && (
        <Field label={say('bookingCodeLabel')} hint={say('bookingCodeFrom')} required>
          <Input
            {...form.bind('bookingCode')}
            code
            autoCapitalize="characters"
            autoComplete="off"
            placeholder={say('bookingCodePlaceholder')}
          />
        </Field>
      )}
      {method === 'e_wallet' && (
        <>
          {instructions && (
            <Banner tone="info">
              <p className="whitespace-pre-line" dir="auto">
                {instructions}
              </p>
            </Banner>
          )}
          <Field label={say('paymentRef')} required>
            <Input
              {...form.bind('reference')}
              dir="ltr"
              inputMode="numeric"
              className="*:text-ellipsis"
              placeholder={say('paymentRefPlaceholder')}
            />
          </Field>
          <ProofField {...form.bind('proof')} />
        </>
      )}
    </>
  );
}

function ProofField({
  ref,
  value,
  onChange,
}: {
  ref?: Ref<HTMLButtonElement>;
  value: Booking['proof'];
  onChange: (proof: Booking['proof']) => void;
}) {
  const say = useFormTexts();
  const [error, setError] = useState<string>();

  function take(image: File) {
    setError(undefined);
    const reader = new FileReader();
    reader.readAsDataURL(image);
    return new Promise<void>(resolve => {
      reader.onload = () => onChange({ name: image.name, dataUrl: String(reader.result) });
      reader.onerror = () => setError(say('submitFailed'));
      reader.onloadend = () => resolve();
    });
  }

  const pick = useImagePick({ take, tell: setError, mostMb: MAX_PROOF_MB });
  const picker = { ref, accept: IMAGE_ACCEPT, icon: Paperclip, onPick: pick, busy: pick.busy };
  return (
    <Field label={say('receiptUpload')} hint={say('receiptUploadHelp')} error={error}>
      {value ? (
        <div className="well flex min-w-0 items-center gap-3">
          <img src={value.dataUrl} alt="" className="size-16 flex-none rounded-md bg-white object-cover" />
          <div className="flex min-w-0 flex-col items-start gap-2">
            <bdi className="max-w-full lines">{value.name}</bdi>
            <div className="flex gap-2">
              <FileButton {...picker} size="sm">
                {say('receiptChange')}
              </FileButton>
              <Button size="sm" variant="danger-quiet" onClick={() => onChange(null)}>
                {say('receiptRemove')}
              </Button>
            </div>
          </div>
        </div>
      ) : (
        <DropZone {...picker} label={say('receiptChooseBtn')} />
      )}
    </Field>
  );
}
