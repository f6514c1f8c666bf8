import type { TextKey, VerticalT } from '../../shell/contexts/language.tsx';

/** What the host may say of a row that has passed the preview. It says it in English, or in the database's words. */
const REASONS: [RegExp, TextKey][] = [
  [/^(?<column>\w+) is required \(min 2 chars\)$/, 'bulk_import.refused.short_name'],
  [/^Duplicate student/, 'bulk_import.refused.duplicate_student'],
  [/^Unknown teacher: "(?<name>.*)"$/s, 'bulk_import.refused.unknown_teacher'],
  [/^Unknown subject: "(?<name>.*)"$/s, 'bulk_import.refused.unknown_subject'],
  [
    /^Several grades have the subject "(?<name>.*)": (?<levels>(?<level>.*?)(?: · .*)?)$/s,
    'bulk_import.refused.subject_of_several',
  ],
  [/^Unknown semester: "(?<name>.*)"$/s, 'bulk_import.refused.unknown_semester'],
  [/"uniq_teachers_email_per_tenant"/, 'bulk_import.refused.email_taken'],
  [/^duplicate key .*"subject_teachers/, 'bulk_import.refused.teacher_twice'],
];

/** Why a row was refused, in the words of the screen. One message may name several unknown teachers. */
export const describeFailure = (message: string, t: VerticalT) =>
  message
    .split(/; (?=Unknown teacher: )/)
    .map(reason => describeReason(reason, t))
    .join(t('bulk_import.refused.separator'));

function describeReason(reason: string, t: VerticalT) {
  for (const [pattern, key] of REASONS) {
    const match = pattern.exec(reason);
    if (match) return t(key, match.groups);
  }
  return t('bulk_import.refused.other');
}
