import { Award, CalendarRange, Layers } from 'lucide-react';
import { useRef } from 'react';
import { useMatch, useSearchParams } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { FilterPill, FilterPills, Filters, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { GradeLadderCard } from '../grade-ladder/index.ts';
import { SemestersPage } from '../semesters/index.ts';
import { GradesManagerCard } from './GradesManagerCard.tsx';

const TABS = [
  { id: 'semesters', icon: CalendarRange, content: <SemestersPage embedded /> },
  { id: 'grades', icon: Layers, content: <GradesManagerCard /> },
  { id: 'ladder', icon: Award, content: <GradeLadderCard /> },
] as const;

export default function AcademicStructurePage() {
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const [query, setQuery] = useSearchParams();
  // A page that was left is still drawn while it fades out, but the address is the next page's by then.
  const asked = useRef<string>(null);
  if (useMatch(PAGES.academicStructure.to)) asked.current = query.get('subTab');
  const tabs = TABS.filter(({ id }) => isAcademic || id !== 'ladder');
  const tab = tabs.find(({ id }) => id === asked.current) ?? TABS[0];

  function choose(id: string) {
    const next = new URLSearchParams(query);
    next.set('subTab', id);
    setQuery(next, { replace: true });
  }

  return (
    <>
      <PageHeader
        icon={PAGES.academicStructure.icon}
        tone={PAGES.academicStructure.accent}
        title={t('academic_structure.page_title')}
        subtitle={t('academic_structure.page_subtitle')}
      />
      <Filters>
        <FilterPills>
          {tabs.map(({ id, icon: Icon }) => (
            <FilterPill key={id} active={id === tab.id} onClick={() => choose(id)}>
              <Icon /> {t(`academic_structure.tabs.${id}`)}
            </FilterPill>
          ))}
        </FilterPills>
      </Filters>
      {tab.content}
    </>
  );
}
