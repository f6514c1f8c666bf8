import { Archive, ArrowLeft, Mail, Pencil, Percent, Phone, Send, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useNavigate, useParams } from 'react-router-dom';
import type { Teacher } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Button, Card, EmptyState, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { useInvite } from './invitations.ts';
import { ProfileEditDialog } from './ProfileEditDialog.tsx';
import { Contact } from './TeacherCard.tsx';
import { TeacherName } from './TeacherName.tsx';
import { TeacherPhoto } from './TeacherPhoto.tsx';
import { useTeacherRemoval } from './useTeacherRemoval.ts';

export default function TeacherProfilePage() {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const { id = '' } = useParams();
  const [editing, setEditing] = useState(false);

  const profile = useOperation(() => api.teachers.get(id), [id], { failed: 'teachers.profile.load_failed' });
  const { archive, remove } = useTeacherRemoval('teachers.profile.delete_confirm', () =>
    navigate('/teachers'),
  );

  const teacher = profile.data;
  if (teacher === undefined) return <Pending operation={profile} label={t('teachers.profile.loading')} />;
  if (!teacher) return <EmptyState icon={PAGES.teachers.icon} title={t('teachers.profile.not_found')} />;
  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button icon={ArrowLeft} className="me-auto" onClick={() => navigate(-1)}>
          {t('teachers.profile.back')}
        </Button>
        <Button icon={Pencil} onClick={() => setEditing(true)}>
          {t('teachers.profile.edit_btn')}
        </Button>
        {teacher.email && <InviteButton teacher={teacher} />}
        <Button icon={Archive} busy={archive.busy} onClick={() => archive(teacher)}>
          {t('teachers.profile.archive_btn')}
        </Button>
        <Button variant="danger-quiet" icon={Trash2} onClick={() => remove(teacher)}>
          {t('teachers.profile.delete_btn')}
        </Button>
      </div>
      <ProfileCard teacher={teacher} />
      {editing && (
        <ProfileEditDialog
          key={id}
          teacher={teacher}
          onSaved={profile.reload}
          onClose={() => setEditing(false)}
        />
      )}
    </>
  );
}

function InviteButton({ teacher }: { teacher: Teacher }) {
  const { t } = useLanguage();
  const invite = useInvite(teacher);
  return (
    <Button icon={Send} busy={invite.busy} onClick={() => invite()}>
      {t('teachers.profile.send_dashboard_invite')}
    </Button>
  );
}

function ProfileCard({ teacher }: { teacher: Teacher }) {
  const { t } = useLanguage();
  const { seesPay } = useAuthz();
  const { active, commissionType, gender } = teacher;
  const value = Number(teacher.commission ?? 0);
  const inPercent = commissionType === 'percent';
  return (
    <Card>
      <div className="flex flex-wrap items-center gap-8 p-2">
        <div className="grid justify-items-center gap-3">
          <div className="size-32 overflow-hidden rounded-full">
            <TeacherPhoto teacher={teacher} />
          </div>
          <StatusBadge variant={active ? 'success' : 'neutral'}>
            {t(active ? 'teachers.profile.active' : 'teachers.profile.inactive')}
          </StatusBadge>
        </div>
        <div className="grid min-w-0 gap-4">
          <header>
            <h1 className="font-semibold text-2xl">
              <TeacherName teacher={teacher} />
            </h1>
            <p className="text-ink-2">{teacher.specialization || '—'}</p>
          </header>
          <div className="grid gap-1">
            <Contact icon={Mail} value={teacher.email} />
            <Contact icon={Phone} value={teacher.phone} />
          </div>
          <div className="flex flex-wrap gap-2">
            {seesPay && commissionType !== 'none' && (
              <StatusBadge variant="mint" icon={inPercent ? Percent : undefined}>
                {t('teachers.profile.commission_label')}:{' '}
                {inPercent ? <Ltr>{value}%</Ltr> : t('teachers.profile.commission_per_lesson', { value })}
              </StatusBadge>
            )}
            {gender && (
              <StatusBadge>
                {t('teachers.profile.gender_label')}:{' '}
                {t(gender === 'male' ? 'teachers.form.male' : 'teachers.form.female')}
              </StatusBadge>
            )}
          </div>
        </div>
      </div>
    </Card>
  );
}
