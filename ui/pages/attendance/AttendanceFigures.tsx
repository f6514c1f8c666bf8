import { Radio, UserCheck, UsersRound, UserX } from 'lucide-react';
import { percentOf } from '../../../common/percent.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { FigureCard, FigureGrid } from '../../shell/kit/index.ts';

interface AttendanceFiguresProps {
  hasSession: boolean;
  enrolled: number;
  /** Can be more than `enrolled` for a moment, if a student checks in who was enrolled just now. */
  present: number;
  /** Undefined while it is loading. */
  openCount?: number;
}

export function AttendanceFigures({ hasSession, enrolled, present, openCount }: AttendanceFiguresProps) {
  const t = useVerticalT();
  const absent = Math.max(0, enrolled - present);
  const share = (who: 'present' | 'absent', count: number) =>
    enrolled
      ? t(`attendance.kpi.${who}_sub_pct`, { pct: percentOf(count, enrolled) })
      : hasSession && t('attendance.kpi.no_students');
  return (
    <FigureGrid>
      <FigureCard
        icon={UsersRound}
        tone="lavender"
        label={t('attendance.kpi.enrolled')}
        value={enrolled}
        hint={t('attendance.kpi.enrolled_sub')}
      />
      <FigureCard
        icon={UserCheck}
        tone="mint"
        label={t('attendance.kpi.present')}
        value={present}
        hint={share('present', present)}
      />
      <FigureCard
        icon={UserX}
        tone="peach"
        label={t('attendance.kpi.absent')}
        value={absent}
        hint={share('absent', absent)}
      />
      <FigureCard
        icon={Radio}
        tone="lime"
        label={t('attendance.kpi.open_sessions')}
        value={openCount ?? '—'}
        hint={t('attendance.kpi.open_sessions_sub')}
      />
    </FigureGrid>
  );
}
