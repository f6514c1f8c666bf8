import { latinDigits } from '../../../common/digits.ts';
import { EMAIL_RE } from '../../../common/email.ts';
import { genderValueMap } from '../../../common/gender.ts';
import {
  choiceOf,
  GROUP_GENDERS,
  GROUP_STATUSES,
  isCapacity,
  isPercentage,
  PHONE_RE,
  SUBJECT_STATUSES,
  TEACHER_GENDERS,
  valueReader,
} from '../../../common/import-rules.ts';
import { fold } from '../../../common/search.ts';
import { type Language, type TextKey, translate } from '../../../common/texts.ts';
import { isolated } from '../../shell/display/format.ts';
import words from './words.json' with { type: 'json' };

interface ColumnRules {
  required?: boolean;
  options?: readonly string[];
  /** Rewrites the trimmed cell before it is checked and sent. */
  normalize?: (value: string) => string;
  /** The Arabic word for a value that `normalize` has translated. */
  inArabic?: (value: string) => string | undefined;
  isPhone?: boolean;
  /** The preview's warning if no column is chosen for it. */
  ifMissing?: TextKey;
  /** Another column that makes up for it in a university. */
  academicSubstitute?: string;
  /** A second column may be chosen, for rows where the first has no valid value. */
  hasSecond?: boolean;
  /** Merged over several rows, it is one child, who has a number in each. */
  isChild?: boolean;
  /** The error for a wrong value. Not called for empty cells. */
  validate?: (value: string) => TextKey | undefined;
}

/** The sheet's heading can be the key or the label in either language. */
export interface ImportColumn extends ColumnRules {
  key: string;
  label: string;
  labelAr: string;
  /**
   * Other possible headings, such as those of universities. If a sheet has several, the first counts. The label comes
   * before them, unless it is among them.
   */
  alsoHeaded?: string[];
  hint?: string;
  hintAr?: string;
}

export interface BulkImportConfig {
  entityName: string;
  entityNameAr: string;
  importMethod: 'students' | 'teachers' | 'subjects' | 'groups';
  templateName: string;
  columns: ImportColumn[];
  sampleRow: Record<string, string>;
  sampleRowAr: Record<string, string>;
}

export const columnLabel = (column: ImportColumn, language: Language) =>
  language === 'ar' ? column.labelAr : column.label;

/** Joins names from a sheet for use in a sentence. */
export const listed = (names: string[], language: Language) =>
  names.map(name => isolated(name)).join(translate(language, 'bulk_import.check.comma'));

function configOf<M extends BulkImportConfig['importMethod']>(
  importMethod: M,
  rules: { [Key in keyof (typeof words)[M]['columns']]?: ColumnRules },
): BulkImportConfig {
  const { columns, ...rest } = words[importMethod];
  return {
    ...rest,
    importMethod,
    templateName: `morvelo-${importMethod}`,
    columns: Object.entries(columns).map(([key, texts]) => ({
      key,
      ...texts,
      ...rules[key as keyof typeof rules],
    })),
  };
}

const check = (passes: (value: string) => unknown, fault: TextKey) => (value: string) =>
  passes(value) ? undefined : fault;

/** For columns with a few allowed values, which can be written in Arabic. */
function choice(choices: readonly string[], valueMap: Record<string, string>, fault: TextKey): ColumnRules {
  return {
    normalize: valueReader(valueMap),
    inArabic: value => Object.keys(valueMap).find(word => valueMap[word] === value),
    validate: check(value => choiceOf(choices, value), fault),
  };
}

const noPhone = new Set(['0', ...words.noPhone.map(fold)]);

const phone: ColumnRules = {
  isPhone: true,
  ifMissing: 'bulk_import.no_phones',
  // Spreadsheets treat phones as numbers: they drop the leading zero, and show an empty result of a formula as 0.
  normalize: value => (noPhone.has(fold(value)) ? '' : latinDigits(value).replace(/^1[0125]\d{8}$/, '0$&')),
  validate: check(value => PHONE_RE.test(value), 'bulk_import.check.phone'),
};

const grade: ColumnRules = { ifMissing: 'bulk_import.no_grades' };

export const studentsImportConfig = configOf('students', {
  full_name: {
    required: true,
    isChild: true,
    // "1- أحمد علي", in lists from WhatsApp. The 3 of "3omar" is a letter, and a phone stays.
    normalize: name =>
      name.replace(/^[^\p{L}\p{Nd}]*\p{Nd}{1,3}(?![\p{Nd}A-Za-z])(?:[^\p{L}\p{Nd}]|ـ)*(?=\p{Nd}?\p{L})/u, ''),
  },
  phone,
  parent_phone: {
    ...phone,
    hasSecond: true,
    ifMissing: 'bulk_import.no_parent_phones',
    academicSubstitute: 'phone', // gets the messages of those without a parent's number
  },
  grade,
});

export const teachersImportConfig = configOf('teachers', {
  name: { required: true },
  title: { options: ['Dr.', 'Prof.', 'Mr.', 'Ms.'] },
  email: { validate: check(value => EMAIL_RE.test(value), 'bulk_import.check.email') },
  phone,
  gender: choice(TEACHER_GENDERS, genderValueMap, 'bulk_import.check.teacher_gender'),
  commission: {
    normalize: value =>
      latinDigits(value)
        .replace(/[%\u066A]/, '')
        .trim(),
    validate(value) {
      // In a plain cell, 40% is 0.4.
      if (Number(value) > 0 && Number(value) < 1) return 'bulk_import.check.fraction';
      return isPercentage(value) ? undefined : 'bulk_import.check.commission';
    },
  },
});

export const subjectsImportConfig = configOf('subjects', {
  name: { required: true },
  level: grade,
  status: choice(SUBJECT_STATUSES, words.statusValueMap, 'bulk_import.check.subject_status'),
  teachers: { normalize: value => value.replaceAll('؛', ';') },
});

export const groupsImportConfig = configOf('groups', {
  name: { required: true },
  capacity: {
    required: true,
    normalize: latinDigits,
    validate: check(isCapacity, 'bulk_import.check.capacity'),
  },
  subject: { required: true },
  semester: { required: true },
  gender: choice(GROUP_GENDERS, genderValueMap, 'bulk_import.check.group_gender'),
  status: choice(GROUP_STATUSES, words.statusValueMap, 'bulk_import.check.group_status'),
});
