import { Award, Plus, RotateCcw } from 'lucide-react';
import { useMemo, useState } from 'react';
import { toast } from 'sonner';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useForm } from '../../shell/data/form.ts';
import { useAction } from '../../shell/data/operations.ts';
import { Banner, Button, Card, once, Table, useConfirm } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { addTier, changeTier, removeTier } from './editing.ts';
import { GradeBadge } from './GradeBadge.tsx';
import { ascending, type Ladder, validateGradeLadder } from './ladder.ts';
import { TIER_COLUMNS, TierRow } from './TierRow.tsx';
import { useGradeLadder } from './useGradeLadder.ts';

export function GradeLadderCard() {
  const { t } = useLanguage();
  const store = useGradeLadder();
  // Until the centre's ladder is loaded, `ladder` is the default, which must not be saved over it.
  if (store.loading || store.failed)
    return <Pending operation={{ ...store, error: t('common.error_generic') }} />;
  return <LadderEditor {...store} />;
}

function LadderEditor({ ladder: saved, save, resetToDefault }: ReturnType<typeof useGradeLadder>) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const form = useForm({
    initial: useMemo(() => ({ ladder: saved.map(tier => changeTier(tier)) as Ladder }), [saved]),
    follows: true,
    save: ({ ladder }) => save(ascending(ladder)),
    done: 'settings.grade_ladder.saved',
    inline: 'and as a toast',
  });
  const [addedPlace, setAddedPlace] = useState<number>();
  const { ladder } = form.values;
  const edit = (next: Ladder) => form.set({ ladder: next });
  const fault = validateGradeLadder(ladder);
  const error = fault ? t(fault) : form.error;

  const reset = useAction(
    async () => {
      const title = t('settings.grade_ladder.reset');
      const body = t('settings.grade_ladder.reset_confirm');
      return confirm({ title, body, confirmText: title, dangerous: true, action: resetToDefault });
    },
    { done: 'settings.grade_ladder.reset_done', after: form.restart },
  );
  const busy = form.busy || reset.busy;

  function add() {
    const longer = addTier(ladder);
    if (!longer) return toast.error(t('settings.grade_ladder.cannot_add_no_room'));
    edit(longer);
    setAddedPlace(ladder.length);
  }

  // Tiers have no ids: their place is the key.
  const placed = ladder.map((tier, place) => ({ tier, place }));
  return (
    <Card
      icon={Award}
      tone="lime"
      title={t('settings.grade_ladder.title')}
      description={t('settings.grade_ladder.description')}
    >
      <div className="grid grid-cols-1 gap-4">
        <div className="flex flex-wrap gap-2">
          {placed.map(({ tier, place }) => (
            <GradeBadge key={place} tier={tier} title={`${tier.min}-${tier.max}%`} />
          ))}
        </div>
        <Table bare>
          <thead>
            <tr>
              {TIER_COLUMNS.map(column => (
                <th key={column}>{t(`settings.grade_ladder.col.${column}`)}</th>
              ))}
              <th aria-label={t('common.actions')} />
            </tr>
          </thead>
          <tbody>
            {placed.map(({ tier, place }) => (
              <TierRow
                key={place}
                tier={tier}
                controls={form.controls}
                isNew={place === addedPlace}
                onChange={changed => edit(ladder.with(place, changed))}
                onRemove={ladder.length > 1 ? () => edit(removeTier(ladder, tier)) : undefined}
              />
            ))}
          </tbody>
        </Table>
        {error && <Banner tone="danger">{error}</Banner>}
        <div className="flex flex-wrap gap-2">
          <Button icon={Plus} className="me-auto" disabled={busy} onClick={once(add)}>
            {t('settings.grade_ladder.add_row')}
          </Button>
          <Button variant="ghost" icon={RotateCcw} disabled={form.busy} onClick={() => reset()}>
            {t('settings.grade_ladder.reset')}
          </Button>
          <Button
            variant="primary"
            busy={form.busy}
            disabled={!!fault || !form.isChanged}
            onClick={form.submit}
          >
            {t('settings.grade_ladder.save')}
          </Button>
        </div>
      </div>
    </Card>
  );
}
