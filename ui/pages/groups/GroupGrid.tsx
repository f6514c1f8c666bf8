/*
 * Draws the active groups as cards, filling the open slots of `GroupCard` with the term note, the
 * seats and a button to add a student. It keeps no state: the menu and the click handler come from
 * the page.
 */
import { UserPlus } from 'lucide-react';
import type { ReactNode } from 'react';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, CardGrid, StatusBadge } from '../../shell/kit/index.ts';
import { GroupCard } from './GroupCard.tsx';
import { Seats, SeatsBar } from './Seats.tsx';
import { TermNote } from './TermNote.tsx';

interface GroupGridProps {
  groups: GroupWithRelations[];
  /**
   * Called once per card on each render, so it should only build the menu.
   */
  menuOf: (group: GroupWithRelations) => ReactNode;
  /** Missing if the user may not add students. */
  onAddStudent?: (group: GroupWithRelations) => void;
}

/**
 * Groups passed here must be active, since the badge says so without looking at their status.
 * Without `onAddStudent` the cards get no action at all, which is how the page hides the button.
 */
export function GroupGrid({ groups, menuOf, onAddStudent }: GroupGridProps) {
  const { t } = useLanguage();
  return (
    <CardGrid>
      {groups.map(group => (
        <GroupCard
          key={group.id}
          group={group}
          noSchedule={t('groups.card.no_schedule')}
          termNote={<TermNote group={group} />}
          menu={menuOf(group)}
          footer={
            <>
              <p className="flex items-center gap-1.5">
                <span className="muted">{t('groups.card.capacity')}</span>
                <Seats group={group} worded />
                <StatusBadge variant="success" className="ms-auto">
                  {t('common.active')}
                </StatusBadge>
              </p>
              <SeatsBar group={group} />
            </>
          }
          actions={
            onAddStudent && (
              <Button variant="ghost" icon={UserPlus} onClick={() => onAddStudent(group)}>
                {t('groups.card.add_student')}
              </Button>
            )
          }
        />
      ))}
    </CardGrid>
  );
}
