import { Printer } from 'lucide-react';
import type { ReactNode } from 'react';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import { api } from '../../../shell/data/api.ts';
import { useOperation } from '../../../shell/data/operations.ts';
import { formatDate } from '../../../shell/display/instants.ts';
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  LoadingState,
  Ltr,
  Paper,
} from '../../../shell/kit/index.ts';
import { TierChip } from '../tier-look.tsx';
import { paymentMethodName } from './payment-method.ts';

type ReceiptData = NonNullable<Awaited<ReturnType<typeof api.memberships.getReceiptData>>>;

export function MembershipReceiptDialog({
  membershipId,
  onClose,
}: {
  membershipId: string;
  onClose: () => void;
}) {
  const { t } = useLanguage();
  const { data } = useOperation(() => api.memberships.getReceiptData(membershipId), [membershipId], {
    failed: 'memberships.errors.load_failed',
    onFailed: onClose,
  });

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('memberships.receipt.title')}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {data ? <Receipt {...data} /> : <LoadingState label={t('memberships.loading')} />}
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>{t('common.close')}</Button>
          <Button variant="primary" icon={Printer} disabled={!data} onClick={() => window.print()}>
            {t('memberships.receipt.print')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

function Receipt({ membership, tier, student, tenant }: ReceiptData) {
  const { t, language } = useLanguage();
  const day = (instant: Date | null) => instant && formatDate(instant, language);
  return (
    <Paper>
      <header className="flex justify-between gap-4">
        <div>
          <b className="text-lg font-semibold">{tenant.name || '—'}</b>
          <p className="muted">
            <Ltr>{tenant.contactPhone}</Ltr>
          </p>
        </div>
        <div className="shrink-0 text-end">
          <p className="muted">{t('memberships.receipt.no')}</p>
          {code(membership.id.slice(0, 8).toUpperCase())}
        </div>
      </header>
      <h3 className="my-4 text-center text-xl font-semibold">{t('memberships.receipt.heading')}</h3>
      <dl>
        <Line label={t('memberships.receipt.student')} value={student.name || '—'} />
        <Line label={t('memberships.receipt.parent_phone')} value={code(student.parentPhone)} />
        <Line label={t('memberships.receipt.tier')} value={<TierChip tier={tier} />} />
        <Line label={t('memberships.receipt.starts_at')} value={day(membership.startsAt)} />
        <Line label={t('memberships.receipt.expires_at')} value={day(membership.expiresAt)} />
        <Line
          label={t('memberships.receipt.method')}
          value={paymentMethodName(membership.paymentMethod, t) ?? '—'}
        />
        <Line label={t('memberships.receipt.reference')} value={code(membership.paymentReference)} />
        <Line label={t('memberships.receipt.paid_at')} value={day(membership.paidAt)} />
        <div className="total">
          <dt className="text-inherit">{t('memberships.receipt.total')}</dt>
          <dd>
            {membership.paidAmountEgp} {t('memberships.receipt.egp')}
          </dd>
        </div>
      </dl>
      <p className="hint mt-4 text-center">{t('memberships.receipt.footer')}</p>
    </Paper>
  );
}

const code = (text: string | null) =>
  text && (
    <bdi dir="ltr" className="code">
      {text}
    </bdi>
  );

const Line = ({ label, value }: { label: string; value: ReactNode }) =>
  value ? (
    <div>
      <dt className="shrink-0">{label}</dt>
      <dd className="wrap-anywhere">{value}</dd>
    </div>
  ) : null;
