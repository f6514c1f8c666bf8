/*
 * Draws a subject's teachers as a short row of avatars, followed by a count of those that didn't
 * fit. By default each avatar is a button that opens the teacher's profile and shows the name
 * beside the pointer. With `plain` it is a labelled image without navigation. An empty list gives
 * a dash.
 */
import { useState } from 'react';
import { createPortal } from 'react-dom';
import { useNavigate } from 'react-router-dom';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { Ltr } from '../../shell/kit/index.ts';
import { TeacherAvatar } from '../teachers/index.ts';

/**
 * With 7 teachers, 5 avatars and '+2' appear; with exactly 5 there is no counter.
 */
const SHOWN = 5;

type Teachers = SubjectWithRelations['assignedTeachers'];

/** `plain`: without links to the teachers' profiles. */
export function SubjectTeacherAvatars({ teachers, plain }: { teachers: Teachers; plain?: boolean }) {
  if (teachers.length === 0) return <span className="text-ink-3">—</span>;
  return (
    <div className="flex items-center gap-1">
      {teachers.slice(0, SHOWN).map(teacher =>
        plain ? (
          <span key={teacher.id} role="img" aria-label={teacher.name} title={teacher.name}>
            <TeacherAvatar teacher={teacher} />
          </span>
        ) : (
          <ProfileButton key={teacher.id} teacher={teacher} />
        ),
      )}
      {teachers.length > SHOWN && <Ltr>+{teachers.length - SHOWN}</Ltr>}
    </div>
  );
}

function ProfileButton({ teacher }: { teacher: Teachers[number] }) {
  const navigate = useNavigate();
  // Undefined means no label. The position is in viewport coordinates, which a fixed element
  // needs: a pointer at 200, 300 puts the label at 210, 310. Leaving the button clears it.
  const [labelAt, setLabelAt] = useState<{ left: number; top: number }>();
  return (
    <button
      type="button"
      className="rounded-full"
      aria-label={teacher.name}
      onClick={() => navigate(`/teachers/${teacher.id}`)}
      onPointerMove={({ clientX, clientY }) => setLabelAt({ left: clientX + 10, top: clientY + 10 })}
      onPointerLeave={() => setLabelAt(undefined)}
    >
      <TeacherAvatar teacher={teacher} />
      {labelAt &&
        createPortal(
          <bdi
            className="pointer-events-none fixed z-50 rounded-sm bg-ink px-2 py-1 text-surface text-xs"
            style={labelAt}
          >
            {teacher.name}
          </bdi>,
          document.body,
        )}
    </button>
  );
}
