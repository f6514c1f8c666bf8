import { useState } from 'react';
import { Link } from 'react-router-dom';
import { STUDENTS_OFFERED } from '../../../common/memberships.ts';
import { searcher } from '../../../common/search.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDebounced } from '../../shell/data/debounced.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Banner,
  Checkbox,
  FormDialog,
  LoadingState,
  Ltr,
  SearchField,
  useSelection,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { BatchNotes, EndedTiers, useBatchForm } from './batch.tsx';
import { TierChip, tierName } from './tier-look.tsx';

type Candidate = Awaited<ReturnType<typeof api.memberships.listEligibleStudents>>[number];
type Member = Awaited<ReturnType<typeof api.memberships.listMembers>>[number];

interface AddStudentsProps {
  tier: MembershipTier;
  members: Member[];
  onAssigned: () => void;
  onClose: () => void;
}

export function AddStudentsToTierDialog({ tier, members, onAssigned, onClose }: AddStudentsProps) {
  const { t, language } = useLanguage();
  const selection = useSelection();
  const n = selection.ids.length;
  const [search, setSearch] = useState('');
  // The host returns only the first few hundred students by name: a search finds the others.
  const asked = useDebounced(search.trim(), 250);
  const candidates = useOperation(
    () => api.memberships.listEligibleStudents({ tierId: tier.id, search: asked, asShown: true }),
    [tier.id, asked],
    {
      failed: 'memberships.errors.load_failed',
      keepPrevious: true,
      onFailed: () => !search && n === 0 && onClose(),
    },
  );
  const matches = searcher(search);
  const isFound = (row: Candidate | Member) =>
    matches(row.studentName, row.studentPhone, row.studentParentPhone);
  const found = candidates.data?.filter(isFound);
  const isCut =
    candidates.data && candidates.data.length + members.filter(isFound).length >= STUDENTS_OFFERED;
  const isUpToDate = !candidates.loading && asked === search.trim();
  const form = useBatchForm({ tier, studentIds: selection.ids, onAssigned, onClose });

  return (
    <FormDialog
      form={form}
      size="lg"
      title={t('memberships.tier_detail.add_dialog_title')}
      description={t('memberships.tier_detail.add_dialog_description', { tier: tierName(tier, language) })}
      submitLabel={t('memberships.tier_detail.bulk_cta', { n })}
      submitDisabled={n === 0}
      submitOnEnter={false} // people press Enter after typing a search
      allowEscapeClose
    >
      <div className="flex items-center justify-between gap-4">
        <SearchField
          value={search}
          onChange={setSearch}
          placeholder={t('memberships.tier_detail.search_placeholder')}
        />
        <span className="muted whitespace-nowrap" role="status">
          {t('memberships.tier_detail.selected_count', { n })}
        </span>
      </div>
      <div className="card h-72 shrink-0 divide-y divide-line overflow-y-auto">
        <Pending operation={candidates} label={t('memberships.loading')} />
        {found?.length === 0 && !isUpToDate && <LoadingState label={t('memberships.loading')} />}
        {found?.length === 0 && isUpToDate && !candidates.error && (
          <p className="muted p-8 text-center">
            {t(
              search.trim()
                ? 'memberships.tier_detail.no_search_results'
                : 'memberships.tier_detail.no_eligible',
            )}
          </p>
        )}
        {found?.map(row => (
          <div key={row.studentId} className="hover:bg-hover has-aria-checked:bg-selected *:px-3 *:py-2">
            <Checkbox
              {...selection.boxOf([row.studentId])}
              label={<bdi>{row.studentName}</bdi>}
              hint={<CandidateFacts {...row} />}
            />
          </div>
        ))}
      </div>
      {isCut && (
        <Banner
          tone="info"
          action={
            <Link className="btn" to="/students?select">
              {t('memberships.tier_detail.pick_in_students')}
            </Link>
          }
        >
          {t('memberships.tier_detail.more_students', { n: STUDENTS_OFFERED })}
        </Banner>
      )}
      <EndedTiers tier={tier} studentIds={selection.ids} />
      <BatchNotes form={form} tier={tier} hint={t('memberships.tier_detail.bulk_notes_hint')} />
    </FormDialog>
  );
}

function CandidateFacts({ studentPhone, studentParentPhone, currentTier }: Candidate) {
  const { t, language } = useLanguage();
  return (
    <span className="flex gap-3">
      <Ltr>{studentPhone || studentParentPhone}</Ltr>
      {currentTier && (
        <TierChip tier={currentTier}>
          {t('memberships.tier_detail.will_switch_from', { tier: tierName(currentTier, language) || '—' })}
        </TierChip>
      )}
    </span>
  );
}
