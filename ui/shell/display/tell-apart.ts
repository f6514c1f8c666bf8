import { type ScheduledGroup, scheduledWeekdays, weeklyHours } from '../../../common/schedule.ts';
import { fold } from '../../../common/search.ts';
import type { Translate } from '../contexts/language.tsx';
import { isolated } from './format.ts';
import { formatWeekdays } from './weekdays.ts';

type Text = string | null | undefined;
type Named = Text | { name: string; level?: Text; courseCode?: Text };

/** What tells records with the same name apart: students, groups, subjects, products. */
export interface Known extends Pick<ScheduledGroup, 'scheduleJson' | 'hybridDaySettings'> {
  branch?: Named;
  level?: Text;
  courseCode?: Text;
  semester?: Named;
  teacher?: Named;
  subject?: Named;
  specialization?: Text;
  parentPhone?: Text;
  phone?: Text;
  sku?: Text;
  startDate?: Text;
}

const nameOf = (named?: Named) => (typeof named === 'object' ? named?.name : named);

/** The most helpful ones first. Leave out `t` if the screen shows a group's weekdays and hours anyway. */
export function traitsOf(record: Known, t?: Translate): Text[] {
  const { subject, branch, semester, teacher } = record;
  const ofSubject = typeof subject === 'object' ? subject : undefined;
  const week = record.scheduleJson && t;
  return [
    nameOf(branch),
    record.level ?? ofSubject?.level,
    nameOf(semester),
    nameOf(teacher),
    nameOf(subject),
    record.courseCode ?? ofSubject?.courseCode,
    week && formatWeekdays(scheduledWeekdays(record), week),
    week && Array.from(weeklyHours(record), ({ hours }) => hours).join(' '),
    record.specialization,
    record.parentPhone,
    record.phone,
    record.sku,
    record.startDate,
  ];
}

interface Entry {
  label: string;
  /** The label before anything was added. */
  name?: string;
  known?: Known;
}

/** Adds to equal labels what tells them apart, and no more than necessary: "Ahmed Ali · Grade 9". */
export function tellApart<E extends Entry>(entries: readonly E[], t?: Translate): readonly E[] {
  const labels = new Map<E, string>();
  for (const twins of Map.groupBy(entries, ({ label }) => fold(label)).values()) {
    if (twins.length < 2) continue;
    const traits = twins.map(({ known = {} }) => traitsOf(known, t));
    const places = telling(traits);
    for (const [index, twin] of twins.entries()) {
      const added = places.flatMap(place => traits[index]?.[place] || []);
      labels.set(twin, [twin.label, ...added.map(isolated)].join(' · '));
    }
  }
  return entries.map(
    entry => (labels.has(entry) ? { name: entry.label, ...entry, label: labels.get(entry) } : entry) as E,
  );
}

/**
 * "Physics 1 · Dokki". The host names a group's branch only if the centre has several. Lists are searched by `ownName`,
 * since a branch can be called like a student.
 */
export function withBranch<G extends Known & { name: string; ownName?: string }>(group: G) {
  const { name, ownName = name } = group;
  const branch = nameOf(group.branch);
  return { ...group, ownName, name: branch ? `${name} · ${isolated(branch)}` : name };
}

/** `tellApart` for records that are shown by their `name`. */
export function namesApart<R extends Known & { name: string }>(records: readonly R[], t?: Translate) {
  const told = tellApart(
    records.map(known => ({ known, label: known.name })),
    t,
  );
  return told.map(({ known, label }): R => ({ ...known, name: label }));
}

/** The same as a map by id, for lists whose rows name the same records many times. */
export function namesById(records: readonly (Known & { id: string; name: string })[]) {
  const once = new Map(records.map(record => [record.id, record]));
  return new Map(namesApart([...once.values()]).map(({ id, name }) => [id, name]));
}

/** The indexes of the traits that are enough to tell these records apart. */
function telling(records: Text[][]) {
  const places: number[] = [];
  let told = records.map(() => '');
  for (const [place, first] of records[0]?.entries() ?? []) {
    if (records.every(traits => traits[place] === first)) continue;
    const further = records.map((traits, index) => `${told[index]}\n${fold(traits[place] ?? '')}`);
    if (new Set(further).size === new Set(told).size) continue;
    places.push(place);
    told = further;
  }
  return places;
}
