import { Award, CalendarRange, Layers } from 'lucide-react';
import { useRef } from 'react';
import { useMatch, useSearchParams } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { FilterPills, Filters, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { GradeLadderCard } from '../grade-ladder/index.ts';
import { SemestersPage } from '../semesters/index.ts';
import { GradesManagerCard } from './GradesManagerCard.tsx';

const TABS = {
  semesters: { icon: <CalendarRange />, content: <SemestersPage embedded /> },
  grades: { icon: <Layers />, content: <GradesManagerCard /> },
  ladder: { icon: <Award />, content: <GradeLadderCard /> },
};
type Tab = keyof typeof TABS;

export default function AcademicStructurePage() {
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const [query, setQuery] = useSearchParams();
  // While the page fades out, the address is already that of the next page.
  const asked = useRef<string>(null);
  if (useMatch(PAGES.academicStructure.to)) asked.current = query.get('subTab');
  const tabs: Tab[] = isAcademic ? ['semesters', 'grades', 'ladder'] : ['semesters', 'grades'];
  const tab = tabs.find(id => id === asked.current) ?? 'semesters';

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
        <FilterPills
          options={tabs}
          value={tab}
          onChange={choose}
          labelOf={id => (
            <>
              {TABS[id].icon} {t(`academic_structure.tabs.${id}`)}
            </>
          )}
        />
      </Filters>
      {TABS[tab].content}
    </>
  );
}
