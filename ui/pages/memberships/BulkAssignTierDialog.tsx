import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { FormDialog } from '../../shell/kit/index.ts';
import { BatchNotes, EndedTiers, useBatchForm } from './batch.tsx';
import { TierField } from './TierField.tsx';

const NAMES_SHOWN = 8;

interface BulkAssignTierDialogProps {
  students: { id: string; name: string }[];
  onAssigned?: () => void;
  onClose: () => void;
}

export function BulkAssignTierDialog({ students, onAssigned, onClose }: BulkAssignTierDialogProps) {
  const { t } = useLanguage();
  const tiers = useOperation(() => api.memberships.listTiers({ includeArchived: false }), [], {
    failed: 'memberships.errors.load_failed',
  });
  const [chosenId, setChosenId] = useState('');
  const tier = tiers.data?.find(({ id }) => id === chosenId) ?? tiers.data?.[0];
  const studentIds = students.map(({ id }) => id);
  const form = useBatchForm({ tier, studentIds, onAssigned, onClose });
  const n = students.length;
  const names = students.slice(0, NAMES_SHOWN).map(({ name }) => name);

  return (
    <FormDialog
      form={{ ...form, close: form.busy ? undefined : onClose }}
      title={t('memberships.bulk.dialog_title')}
      description={t('memberships.bulk.dialog_description', { n })}
      submitLabel={t('memberships.tier_detail.bulk_cta', { n })}
      submitDisabled={!tier || n === 0}
    >
      <TierField tiers={tiers.error ? [] : tiers.data} value={tier?.id ?? ''} onChange={setChosenId} />
      <div className="well">
        <p className="hint">{t('memberships.bulk.selected_students', { n })}</p>
        <p className="line-clamp-3">
          <bdi>{names.join(t('memberships.bulk.name_separator'))}</bdi>{' '}
          {n > NAMES_SHOWN && (
            <span className="muted">{t('memberships.bulk.and_more', { n: n - NAMES_SHOWN })}</span>
          )}
        </p>
      </div>
      <EndedTiers tier={tier} studentIds={studentIds} />
      <BatchNotes form={form} tier={tier} />
    </FormDialog>
  );
}
