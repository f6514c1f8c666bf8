import { RotateCw } from 'lucide-react';
import type { Misled } from '../../../host/lib/lessons/expectations.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Button, CopyButton, Ltr } from '../../shell/kit/index.ts';

/** Each family with its phone number, below what it was told last. */
export function Families({ misled }: { misled: Misled[] }) {
  const { t } = useLanguage();
  const alike = Map.groupBy(misled, ({ told }) =>
    typeof told === 'string'
      ? t(`schedule.to_call.told_${told}`)
      : t('schedule.to_call.told_moved', { date: isolated(told.date), time: told.time }),
  );
  return [...alike].map(([told, families]) => (
    <div key={told} className="not-first:mt-2">
      <p>{told}</p>
      <ul>
        {families.map(({ studentId, name, phone }) => (
          <li key={studentId} className="flex items-baseline gap-2">
            <bdi className="flex-1 font-medium text-ink">{name}</bdi>
            {phone ? (
              <CopyButton value={phone} label={phone} copiedLabel={phone} dir="ltr" variant="link" silent />
            ) : (
              '—'
            )}
          </li>
        ))}
      </ul>
    </div>
  ));
}

export interface ChangedLesson {
  groupId: string;
  groupName: string;
  /** Its day in the weekly schedule. */
  originalDate: string;
  /** False: the user tells the families himself, so only those count whom an earlier message misleads. */
  notify: boolean;
}

export const findToCall = async ({ groupId, originalDate, notify }: ChangedLesson) => {
  const { takesPlace, misled } = await api.lessons.listMisled({ groupId, originalDate });
  return { takesPlace, misled: misled.filter(({ told }) => notify || told !== 'nothing') };
};

/** An entry of the list beside the page. */
export function LessonToCall({ lesson }: { lesson: ChangedLesson }) {
  const t = useVerticalT();
  const { data, error, loading, reload } = useOperation(() => findToCall(lesson), [lesson], {
    silent: true,
    keepPrevious: true,
    pollMs: 60_000, // a colleague may undo the change while its families are called
    pollInFocus: true,
  });

  function describe() {
    if (error)
      return (
        <>
          <p>{t('schedule.to_call.unknown')}</p>
          <Button size="sm" icon={RotateCw} busy={loading} onClick={reload}>
            {t('common.refresh')}
          </Button>
        </>
      );
    if (!data) return t('common.loading');
    const { takesPlace, misled } = data;
    if (!misled.length) return t('schedule.to_call.nobody');
    return (
      <>
        {takesPlace
          ? t('schedule.to_call.now', { date: isolated(takesPlace.date), time: takesPlace.time })
          : t('schedule.to_call.now_off')}
        <Families misled={misled} />
      </>
    );
  }

  return (
    <>
      <h3 dir="auto" className="text-ink">
        {lesson.groupName}
      </h3>
      <Ltr>{lesson.originalDate}</Ltr> • {describe()}
    </>
  );
}
