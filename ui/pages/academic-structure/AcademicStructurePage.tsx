import { Award, CalendarRange, Layers } from 'lucide-react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { FilterPills, Filters, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { useTabInAddress } from '../../shell/layout/useTabInAddress.ts';
import { GradeLadderCard } from '../grade-ladder/index.ts';
import { SemestersPage } from '../semesters/index.ts';
import { GradesManagerCard } from './GradesManagerCard.tsx';

const TABS = {
  semesters: { icon: <CalendarRange />, content: <SemestersPage embedded /> },
  grades: { icon: <Layers />, content: <GradesManagerCard /> },
  ladder: { icon: <Award />, content: <GradeLadderCard /> },
};
const OF_SCHOOL = [{ id: 'semesters' }, { id: 'grades' }] as const;
const OF_UNIVERSITY = [...OF_SCHOOL, { id: 'ladder' }] as const;

export default function AcademicStructurePage() {
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const tabs = isAcademic ? OF_UNIVERSITY : OF_SCHOOL;
  const [tab, setTab] = useTabInAddress(tabs, 'subTab');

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
          options={tabs.map(({ id }) => id)}
          value={tab.id}
          onChange={setTab}
          labelOf={id => (
            <>
              {TABS[id].icon} {t(`academic_structure.tabs.${id}`)}
            </>
          )}
        />
      </Filters>
      {TABS[tab.id].content}
    </>
  );
}
