import { useState } from 'react';
import { now } from '../../../common/clock.ts';
import type { BookingCodeInput } from '../../../host/handlers/booking-codes.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Field, FieldRow, FormDialog, NumberInput } from '../../shell/kit/index.ts';
import { type GroupForCode, generateBookingCode } from './codes.ts';
import { GroupCascadeSelect } from './GroupCascadeSelect.tsx';

const MOST_AT_ONCE = 200;

type Values = Record<'teacherId' | 'subjectId' | 'groupId', string> &
  Record<'quantity' | 'maxUses' | 'hours', number | null>;
const INITIAL: Values = { teacherId: '', subjectId: '', groupId: '', quantity: 10, maxUses: 1, hours: 48 };

interface GenerateDialogProps {
  bulk: boolean;
  open: boolean;
  groups: GroupForCode[];
  onSaved: () => void;
  onClose: () => void;
}

/** Render it even while it is closed: it keeps what was typed until the codes are saved. */
export function GenerateDialog({ onSaved, ...rest }: GenerateDialogProps) {
  const [round, setRound] = useState(0);
  function beginAnew() {
    setRound(round + 1);
    onSaved();
  }
  return <GenerateForm key={round} {...rest} onSaved={beginAnew} />;
}

async function generate({ groupId, quantity, maxUses, hours }: Values, bulk: boolean) {
  const expiresAt = new Date(+now() + Number(hours) * 3_600_000).toISOString();
  const draw = (): BookingCodeInput => ({
    code: generateBookingCode(),
    groupId,
    maxUses: Number(maxUses),
    status: 'active',
    expiresAt,
  });
  if (!bulk) return [await api.bookingCodes.create(draw())];
  return api.bookingCodes.createBulk(Array.from({ length: Number(quantity) }, draw));
}

function GenerateForm({ bulk, open, groups, onSaved, onClose }: GenerateDialogProps) {
  const t = useVerticalT();
  const form = useForm({
    guarded: open,
    initial: INITIAL,
    fieldRules: values => ({
      teacherId: !values.teacherId && 'common.required',
      subjectId: !values.subjectId && 'common.required',
      groupId: !values.groupId && 'booking_codes.validation.group_required',
      quantity: !values.quantity && 'common.required',
      maxUses: !values.maxUses && 'common.required',
      hours: !values.hours && 'common.required',
    }),
    save: values => generate(values, bulk),
    done: ({ length: count }) =>
      bulk ? { key: 'booking_codes.toast.bulk_created', params: { count } } : 'booking_codes.toast.created',
    failed: bulk ? 'booking_codes.toast.bulk_failed' : 'booking_codes.toast.create_failed',
    close: onClose,
    after: onSaved,
  });
  if (!open) return null;

  const maxUses = (
    <Field label={t('booking_codes.form.max_uses_label')} error={form.errors.maxUses}>
      <NumberInput {...form.bind('maxUses')} min={1} />
    </Field>
  );
  const hours = (
    <Field label={t('booking_codes.form.expiry_label')} error={form.errors.hours}>
      <NumberInput {...form.bind('hours')} min={1} />
    </Field>
  );
  return (
    <FormDialog
      form={form}
      title={t(bulk ? 'booking_codes.form.title_bulk' : 'booking_codes.form.title_create')}
      description={t(bulk ? 'booking_codes.form.subtitle_bulk' : 'booking_codes.form.subtitle')}
      submitLabel={t(
        bulk ? 'booking_codes.form.submit_generate_count' : 'booking_codes.form.submit_generate',
        { count: form.values.quantity ?? 0 },
      )}
      busyLabel={t('booking_codes.form.submit_generating')}
    >
      <GroupCascadeSelect groups={groups} choice={form.values} errors={form.errors} onChange={form.set} />
      <FieldRow>
        {bulk && (
          <Field label={t('booking_codes.form.quantity_label')} error={form.errors.quantity}>
            <NumberInput {...form.bind('quantity')} min={1} max={MOST_AT_ONCE} />
          </Field>
        )}
        {maxUses}
        {!bulk && hours}
      </FieldRow>
      {bulk && hours}
    </FormDialog>
  );
}
