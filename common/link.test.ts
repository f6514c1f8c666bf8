import { expect, test } from 'vitest';
import { findLink } from './link.ts';

const ZOOM = 'https://us02web.zoom.us/j/812?pwd=abc.1';
const TEAMS = 'https://teams.microsoft.com/l/meetup-join/19%3a?context=%7b%22Tid%22%7d';

test.each([
  [` ${ZOOM} `, ZOOM],
  ['https://login.example/?next=https://zoom.us/j/5', 'https://login.example/?next=https://zoom.us/j/5'],
  ['meet.google.com/abc-defg-hij', 'https://meet.google.com/abc-defg-hij'],
  ['الحصة على meet.google.com/abc-defg-hij', null],
  [`Join Zoom Meeting\n${ZOOM}\n\nMeeting ID: 812\nhttps://us02web.zoom.us/u/k`, ZOOM],
  [`Microsoft Teams Need help?<https://aka.ms/Join>\nJoin the meeting now<${TEAMS}>`, TEAMS],
  ['javascript:alert(1)', null],
  ['mona@centre.test', null],
  ['أوضة 5', null],
  ['https://', null],
])('%j leads to %s', (text, link) => expect(findLink(text)).toBe(link));
