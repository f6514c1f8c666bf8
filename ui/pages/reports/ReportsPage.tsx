import { useState } from 'react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { optionOf } from '../../shell/data/options.ts';
import { PageHeader, SearchSelect, Tabs } from '../../shell/kit/index.ts';
import { ExportButton } from '../../shell/layout/ExportButton.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { CommissionsTab } from '../commissions/index.ts';
import { rowsToExport } from './exports.ts';
import { GroupsTab } from './GroupsTab.tsx';
import { OverviewTab } from './OverviewTab.tsx';
import { ProductSalesTab } from './ProductSalesTab.tsx';
import { SubjectsTab } from './SubjectsTab.tsx';
import { TeachersTab } from './TeachersTab.tsx';
import { useReports } from './useReports.ts';

const TABS = ['overview', 'subjects', 'teachers', 'groups', 'sales', 'commissions'] as const;

export default function ReportsPage() {
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  const [tab, setTab] = useState<(typeof TABS)[number]>('overview');
  const [semesterId, setSemesterId] = useState('');
  const { data: semesters = [] } = useOperation(api.semesters.list, [], { silent: true });
  /** These tabs also have their own export. */
  const ignoresSemester = tab === 'sales' || tab === 'commissions';
  const load = useReports(semesterId || undefined);
  const reports = load.data;

  const tabs = TABS.filter(id => seesPay || id !== 'commissions').map(id => ({
    id,
    label: t(`reports.tab.${id}`),
  }));
  const content = {
    overview: reports && <OverviewTab overview={reports.overview} />,
    subjects: <SubjectsTab rows={reports?.subjects ?? []} />,
    teachers: <TeachersTab rows={reports?.teachers ?? []} />,
    groups: <GroupsTab rows={reports?.groups ?? []} />,
    sales: <ProductSalesTab />,
    commissions: <CommissionsTab />,
  };
  return (
    <>
      <PageHeader
        icon={PAGES.reports.icon}
        tone={PAGES.reports.accent}
        title={t('reports.title')}
        subtitle={t('reports.subtitle')}
        actions={
          <>
            <SearchSelect
              className="w-56"
              aria-label={t('nav.semesters')}
              disabled={ignoresSemester}
              value={semesterId}
              onChange={setSemesterId}
              options={[{ value: '', label: t('reports.all_semesters') }, ...semesters.map(optionOf)]}
            />
            <ExportButton
              fileName={`${tab}.csv`}
              rows={() => rowsToExport(tab, reports, t)}
              done="reports.toast.exported"
              disabled={load.loading || ignoresSemester}
            >
              {t('reports.export_csv')}
            </ExportButton>
          </>
        }
      />
      <Tabs value={tab} onChange={setTab} tabs={tabs}>
        <div className="@container flex flex-col gap-4">
          <Pending operation={load} />
          {(reports || !load.loading) && content[tab]}
        </div>
      </Tabs>
    </>
  );
}
