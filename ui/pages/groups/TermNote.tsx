import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isOver } from '../../shell/data/options.ts';

/** Follows what is said of a group if its term is over: it has no lessons then, and takes no bookings. */
export function TermNote({ group }: { group: GroupWithRelations }) {
  const t = useVerticalT();
  if (!isOver(group)) return null;
  return (
    <>
      {' · '}
      <bdi className="whitespace-nowrap text-warning-ink">{t('common.term_over')}</bdi>
    </>
  );
}
