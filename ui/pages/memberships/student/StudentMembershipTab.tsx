import { Crown } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import { api } from '../../../shell/data/api.ts';
import { useOperation } from '../../../shell/data/operations.ts';
import { Button, Card, EmptyState } from '../../../shell/kit/index.ts';
import { Pending } from '../../../shell/layout/Pending.tsx';
import { AssignTierDialog } from './AssignTierDialog.tsx';
import { CancelMembershipDialog } from './CancelMembershipDialog.tsx';
import { CurrentMembershipCard, type MembershipDialog } from './CurrentMembershipCard.tsx';
import { MembershipHistory } from './MembershipHistory.tsx';
import { MembershipReceiptDialog } from './MembershipReceiptDialog.tsx';

export function StudentMembershipTab({ studentId }: { studentId: string }) {
  const { t } = useLanguage();
  const [dialog, setDialog] = useState<MembershipDialog>();
  const loaded = useOperation(
    () =>
      Promise.all([
        api.memberships.getStudentMembership(studentId),
        api.memberships.getStudentHistory(studentId),
        api.memberships.listTiers({ includeArchived: false }),
      ]),
    [studentId],
    { failed: 'memberships.errors.load_failed' },
  );
  if (!loaded.data) return <Pending operation={loaded} label={t('memberships.loading')} />;

  const [current, history, tiers] = loaded.data;
  const onClose = () => setDialog(undefined);
  const change = { studentId, onSaved: loaded.reload, onClose };
  return (
    <div className="grid gap-4">
      <p className="hint">{t('memberships.no_monthly_fees')}</p>
      {current.membership ? (
        <CurrentMembershipCard {...current} onOpen={setDialog} />
      ) : (
        <NoMembershipCard hasTiers={tiers.length > 0} onAssign={() => setDialog('assign')} />
      )}
      <MembershipHistory entries={history} />

      {dialog === 'assign' && <AssignTierDialog {...change} tiers={tiers} held={current.membership} />}
      {dialog === 'cancel' && <CancelMembershipDialog {...change} />}
      {dialog === 'receipt' && current.membership && (
        <MembershipReceiptDialog membershipId={current.membership.id} onClose={onClose} />
      )}
    </div>
  );
}

function NoMembershipCard({ hasTiers, onAssign }: { hasTiers: boolean; onAssign: () => void }) {
  const { t } = useLanguage();
  return (
    <Card>
      <EmptyState
        icon={Crown}
        title={t('memberships.none.title')}
        description={t(hasTiers ? 'memberships.none.body' : 'memberships.none.no_tiers_body')}
        action={
          <Button variant="primary" disabled={!hasTiers} onClick={onAssign}>
            {t('memberships.none.cta')}
          </Button>
        }
      />
    </Card>
  );
}
