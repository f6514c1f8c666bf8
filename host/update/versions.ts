import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { readText, replaceFile } from '../files.ts';
import { LAUNCH_ENVIRONMENT, PROGRAM } from '../launch.ts';
import { compareVersions } from './feed.ts';

/*
 * The versions that lie side by side in an installation, and how each has done for the users who share it. A version
 * is known by its folder: the same one fetched again is another.
 */

/** In its folder until the version has been unpacked and tried. */
export const ARCHIVE = 'archive';

/** How often each version has worked for a user, as far as that matters. */
type History = Record<string, number>;
const SET_ASIDE = -1;
const PROVEN = 10;

/** A name for this user in those of files. */
const USER = createHash('sha256')
  .update(LAUNCH_ENVIRONMENT.MORVELO_USER_DATA || homedir())
  .digest('hex')
  .slice(0, 16);

export const filesOf = (installation: string) => ({
  /** The folder of the version that the launcher starts. */
  current: join(installation, 'current'),
  /** A version that failed here. */
  failures: join(installation, 'failed-trial'),
  history: join(installation, `history-${USER}`),
  /** There while a version opens, and after one that didn't live to say whether it works. */
  doubt: join(installation, `opening-${USER}`),
});

/** Folders of versions begin with their number. */
export const versionOf = (folder: string) => folder.split('-')[0] ?? '';
export const isNewer = (a: string, b: string) => compareVersions(versionOf(a), versionOf(b)) > 0;

/** Without those that are being removed. */
const versionFolders = (installation: string) =>
  readdirSync(join(installation, 'versions')).filter(name => /^[\d.]+(-\w+)?$/.test(name));

/** The folders of the whole ones, the newest first. */
function installedVersions(installation: string) {
  const fileOf = (folder: string, file: string) => join(installation, 'versions', folder, file);
  return versionFolders(installation)
    .filter(folder => existsSync(fileOf(folder, PROGRAM)) && !existsSync(fileOf(folder, ARCHIVE)))
    .sort((a, b) => compareVersions(versionOf(b), versionOf(a)));
}

/** Where a download of that version broke off, if this user may go on with it. */
export function findBegun(installation: string, version: string) {
  return versionFolders(installation).find(name => {
    const folder = join(installation, 'versions', name);
    return versionOf(name) === version && [folder, join(folder, ARCHIVE)].every(isWritable);
  });
}

function isWritable(path: string) {
  try {
    accessSync(path, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Those that have not failed for this user, the newest first, and then those that have. */
export function versionsInTurn(installation: string) {
  const history = readHistory(filesOf(installation).history);
  const { fit = [], failed = [] } = Object.groupBy(installedVersions(installation), folder =>
    history[folder] === SET_ASIDE ? 'failed' : 'fit',
  );
  return { fit, failed };
}

/** Each user who has left a shared computer would otherwise keep a version of his own there, of a hundred megabytes. */
const MOST_PROVEN = 3;

/** What must stay: for each user the version that he opens next, and beside the running one that which has proven best. */
export function neededVersions(installation: string, running: string) {
  const installed = installedVersions(installation);
  const newest = installed.find(folder => !hasFailedForSomebody(installation, folder)); // for whoever has yet to open it
  const others = installed.filter(folder => folder !== running);
  const users = histories(installation);
  const next = users.map(history => installed.find(folder => history[folder] !== SET_ASIDE));
  const best = users.map(history => others.toSorted((a, b) => (history[b] ?? 0) - (history[a] ?? 0))[0]);
  const proven = others.filter(folder => best.includes(folder)).slice(0, MOST_PROVEN);
  return [running, readText(filesOf(installation).current), newest, ...next, ...proven];
}

export function hasFailedForSomebody(installation: string, folder: string) {
  return histories(installation).some(history => history[folder] === SET_ASIDE);
}

export function noteWorked(installation: string, folder: string) {
  note(installation, folder, count => Math.min(Math.max(count, 0) + 1, PROVEN));
}

export function noteFailed(installation: string, folder: string) {
  note(installation, folder, () => SET_ASIDE);
}

function note(installation: string, folder: string, change: (count: number) => number) {
  const file = filesOf(installation).history;
  const history = readHistory(file);
  const count = change(history[folder] ?? 0);
  if (count === history[folder]) return;
  const known = installedVersions(installation).map(name => [name, history[name]]);
  replaceFile(file, JSON.stringify({ ...Object.fromEntries(known), [folder]: count }));
}

function histories(installation: string) {
  return readdirSync(installation)
    .filter(name => /^history-\w+$/.test(name))
    .map(name => readHistory(join(installation, name)));
}

function readHistory(file: string): History {
  try {
    return JSON.parse(readText(file)) ?? {};
  } catch {
    return {}; // nothing has happened yet, or a power cut has emptied the file
  }
}
