import { BookOpen, type LucideIcon, Pencil, Trash2, UserRound } from 'lucide-react';
import { type ComponentType, useState } from 'react';
import { useNavigate, useParams } from 'react-router-dom';
import type { StudentProfile } from '../../../host/lib/students/profile.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { BackButton, Button, EmptyState, PageHeader, Tabs } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { useTabInAddress } from '../../shell/layout/useTabInAddress.ts';
import { StudentExamsTab } from '../exams/index.ts';
import { StudentSalesTab } from '../inventory/index.ts';
import { StudentMembershipTab } from '../memberships/index.ts';
import { AttendanceTab } from './AttendanceTab.tsx';
import { DeleteStudentDialog } from './DeleteStudentDialog.tsx';
import { DetailsTab } from './DetailsTab.tsx';
import { StudentFormDialog } from './StudentFormDialog.tsx';
import { SubjectsTab } from './SubjectsTab.tsx';

interface ProfileTab {
  id: string;
  icon: LucideIcon;
  Content: ComponentType<{ profile: StudentProfile; onChanged: () => void }>;
}

/** The labels are `student_profile.tabs.<id>`. Other pages link to a tab with `?tab=<id>`. */
const TABS = [
  { id: 'details', icon: UserRound, Content: DetailsTab },
  { id: 'subjects', icon: BookOpen, Content: SubjectsTab },
  { id: 'attendance', icon: PAGES.attendance.icon, Content: AttendanceTab },
  {
    id: 'exams',
    icon: PAGES.exams.icon,
    Content: ({ profile }) => <StudentExamsTab studentId={profile.student.id} />,
  },
  {
    id: 'sales',
    icon: PAGES.inventory.icon,
    Content: ({ profile: { student } }) => (
      <StudentSalesTab studentId={student.id} studentName={student.fullName} />
    ),
  },
  {
    id: 'membership',
    icon: PAGES.memberships.icon,
    Content: ({ profile }) => <StudentMembershipTab studentId={profile.student.id} />,
  },
] as const satisfies ProfileTab[];

export default function StudentProfilePage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const { id = '' } = useParams();
  const [tab, setTab] = useTabInAddress(TABS);
  const [dialog, setDialog] = useState<'edit' | 'delete'>();
  const loaded = useOperation(() => api.students.getProfile(id), [id], { silent: true });
  const { data: profile, reload, setData } = loaded;

  const toList = () => navigate('/students');
  const back = <BackButton to="/students" />;
  if (profile === undefined) return <Pending operation={loaded} back={back} />;
  if (!profile)
    return <EmptyState icon={PAGES.students.icon} title={t('student_profile.not_found')} action={back} />;

  const { student } = profile;
  const close = () => setDialog(undefined);
  const tabs = TABS.map(({ id, icon: Icon }) => ({
    id,
    label: (
      <>
        <Icon />
        {t(`student_profile.tabs.${id}`)}
      </>
    ),
  }));
  return (
    <>
      <PageHeader
        icon={PAGES.students.icon}
        tone={PAGES.students.accent}
        title={<bdi>{student.fullName}</bdi>}
        subtitle={t('student_profile.subtitle')}
        actions={
          <>
            {back}
            <Button icon={Pencil} onClick={() => setDialog('edit')}>
              {t('common.edit')}
            </Button>
            <Button variant="danger-quiet" icon={Trash2} onClick={() => setDialog('delete')}>
              {t('common.delete')}
            </Button>
          </>
        }
      />
      <Pending operation={loaded} />
      <Tabs value={tab.id} onChange={setTab} tabs={tabs}>
        <div className="grid grid-cols-1 gap-4">
          <tab.Content profile={profile} onChanged={reload} />
        </div>
      </Tabs>

      {dialog === 'edit' && (
        <StudentFormDialog
          student={student}
          onSaved={saved => setData(last => last && { ...last, student: saved })}
          onClose={close}
        />
      )}
      {dialog === 'delete' && (
        <DeleteStudentDialog
          student={student}
          done="students.toast.deleted"
          onDeleted={toList}
          onClose={close}
        />
      )}
    </>
  );
}
