import type { ReactNode } from 'react';
import { formatPhoneInternational } from '../../../common/phone.ts';
import type { Student } from '../../../db/schema/index.ts';
import { type PlainKey, useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { Banner, Button, ignoreEarlyPresses, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import type { KnownStudent } from './useDuplicates.ts';

interface DuplicatePanelProps {
  matches: KnownStudent[];
  onChosen: (student: Student) => void;
  /** The text of the button that chooses a student. */
  buttonText?: PlainKey;
  /** What stands beside a student's name. */
  besideName?: (match: KnownStudent) => ReactNode;
  onClose?: () => void;
}

/** Lists the students who already have one of the new student's phone numbers. */
export function DuplicatePanel({
  matches,
  onChosen,
  buttonText = 'students.form.duplicate_use_existing',
  besideName,
  onClose,
}: DuplicatePanelProps) {
  const { t } = useLanguage();
  // Loads the whole student: a match lacks the notes and other fields, which an edit would then empty.
  const choose = useAction(
    async ({ id }: KnownStudent) => (await api.students.get(id)) ?? refuse('errors.student_not_found'),
    { failed: 'students.toast.load_failed', close: onClose, after: onChosen },
  );

  return (
    <section
      ref={takeAttention}
      tabIndex={-1}
      aria-label={t('students.form.duplicate_title')}
      className="grid gap-2 outline-none"
    >
      <Banner tone="warning">
        <b className="block font-semibold">{t('students.form.duplicate_title')}</b>
        {t('students.form.duplicate_hint')}
      </Banner>
      {matches.map(match => (
        <article key={match.id} className="card grid gap-2 p-3">
          <div className="flex flex-wrap items-center gap-2">
            <bdi className="font-medium">{match.fullName}</bdi>
            <StatusBadge variant="warning">
              {t(`students.form.duplicate_match_${match.matchKind}`)}
            </StatusBadge>
            {besideName?.(match)}
            <Button size="sm" className="ms-auto" busy={choose.busyWith(match)} onClick={() => choose(match)}>
              {t(buttonText)}
            </Button>
          </div>
          <MatchFacts match={match} />
        </article>
      ))}
    </section>
  );
}

/**
 * The panel is below a long form. Without the focus, a second Enter would submit the form again. And by the second click of
 * a double click, the button that said "Save" would add the student all the same.
 */
function takeAttention(panel: HTMLElement | null) {
  ignoreEarlyPresses(panel);
  panel?.focus({ preventScroll: true });
  panel?.scrollIntoView();
}

function MatchFacts({ match: { phone, parentPhone, grade } }: { match: KnownStudent }) {
  const { t } = useLanguage();
  return (
    <p className="muted flex flex-wrap gap-x-4 text-sm">
      {phone && (
        <span>
          {t('students.table.student_phone')}: <Ltr>{formatPhoneInternational(phone)}</Ltr>
        </span>
      )}
      {parentPhone && (
        <span>
          {t('students.table.parent_phone')}: <Ltr>{formatPhoneInternational(parentPhone)}</Ltr>
        </span>
      )}
      {grade && (
        <span>
          {t('students.table.grade')}: <bdi>{grade}</bdi>
        </span>
      )}
    </p>
  );
}
