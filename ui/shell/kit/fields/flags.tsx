import type { ReactNode } from 'react';
import type { PhoneCountry } from '../../../../common/phone.ts';

/** Drawn, since Windows has no flag emoji. */
export const Flag = ({ country }: { country: PhoneCountry }) => (
  <svg className="flag" viewBox="0 0 20 14" aria-hidden="true">
    {FLAGS[country.code]}
  </svg>
);

const GREEN = '#007a3d';
const RED = '#ce1126';
const BLACK = '#111';
const WHITE = '#fff';

/** Three horizontal bands. */
const bands = (top: string, middle: string, bottom: string, middleHeight = 14 / 3) => (
  <>
    <path fill={top} d="M0 0h20v7H0z" />
    <path fill={bottom} d="M0 7h20v7H0z" />
    <path fill={middle} d={`M0 ${7 - middleHeight / 2}h20v${middleHeight}H0z`} />
  </>
);

const triangle = (color: string, tip: number) => <path fill={color} d={`M0 0l${tip} 7L0 14z`} />;

const star = (x: number, y: number, size: number, color: string) => {
  const point = (corner: number) => {
    const angle = (corner * 4 * Math.PI) / 5 - Math.PI / 2;
    return `${(x + size * Math.cos(angle)).toFixed(2)} ${(y + size * Math.sin(angle)).toFixed(2)}`;
  };
  return <path fill={color} d={`M${[0, 1, 2, 3, 4].map(point).join('L')}z`} />;
};

const crescent = (x: number, y: number, size: number, color: string, background: string) => (
  <>
    <circle cx={x} cy={y} r={size} fill={color} />
    <circle cx={x + size * 0.35} cy={y} r={size * 0.8} fill={background} />
  </>
);

const plain = (color: string) => <path fill={color} d="M0 0h20v14H0z" />;

const FLAGS: Record<PhoneCountry['code'], ReactNode> = {
  EG: (
    <>
      {bands(RED, WHITE, BLACK)}
      <circle cx="10" cy="7" r="1.5" fill="#c09300" />
    </>
  ),
  SA: (
    <>
      {plain('#006c35')}
      <path stroke={WHITE} strokeWidth="1.2" d="M5 5.5h10M6 9h8" />
    </>
  ),
  AE: (
    <>
      {bands(GREEN, WHITE, BLACK)}
      <path fill={RED} d="M0 0h5v14H0z" />
    </>
  ),
  KW: (
    <>
      {bands(GREEN, WHITE, RED)}
      <path fill={BLACK} d="M0 0l5 4.67v4.66L0 14z" />
    </>
  ),
  QA: (
    <>
      {plain('#8a1538')}
      <path fill={WHITE} d="M0 0h6l2 1.75-2 1.75 2 1.75-2 1.75 2 1.75-2 1.75L8 12.25 6 14H0z" />
    </>
  ),
  BH: (
    <>
      {plain(RED)}
      <path fill={WHITE} d="M0 0h5l3 1.4-3 1.4 3 1.4-3 1.4L8 7 5 8.4l3 1.4-3 1.4 3 1.4L5 14H0z" />
    </>
  ),
  OM: (
    <>
      {bands(WHITE, RED, GREEN)}
      <path fill={RED} d="M0 0h5v14H0z" />
    </>
  ),
  JO: (
    <>
      {bands(BLACK, WHITE, GREEN)}
      {triangle(RED, 10)}
      {star(3.4, 7, 1.2, WHITE)}
    </>
  ),
  LB: (
    <>
      {bands(RED, WHITE, RED, 7)}
      <path fill="#00a651" d="M10 4l3 5.6h-2.5v.9h-1v-.9H7z" />
    </>
  ),
  MA: (
    <>
      {plain('#c1272d')}
      {star(10, 7.2, 3.4, '#006233')}
    </>
  ),
  DZ: (
    <>
      {plain(WHITE)}
      <path fill="#006633" d="M0 0h10v14H0z" />
      {crescent(10, 7, 3, '#d21034', WHITE)}
      {star(11.4, 7, 1.3, '#d21034')}
    </>
  ),
  TN: (
    <>
      {plain('#e70013')}
      <circle cx="10" cy="7" r="4" fill={WHITE} />
      {crescent(10, 7, 2.8, '#e70013', WHITE)}
      {star(11, 7, 1.4, '#e70013')}
    </>
  ),
  IQ: (
    <>
      {bands(RED, WHITE, BLACK)}
      <path stroke={GREEN} strokeWidth="1.4" d="M5.5 7h2.5m1 0h2m1 0h2.5" />
    </>
  ),
  YE: bands(RED, WHITE, BLACK),
  SD: (
    <>
      {bands(RED, WHITE, BLACK)}
      {triangle(GREEN, 6.5)}
    </>
  ),
  PS: (
    <>
      {bands(BLACK, WHITE, GREEN)}
      {triangle(RED, 7)}
    </>
  ),
  SY: (
    <>
      {bands(GREEN, WHITE, BLACK)}
      {star(5.5, 7.2, 1.6, RED)}
      {star(10, 7.2, 1.6, RED)}
      {star(14.5, 7.2, 1.6, RED)}
    </>
  ),
  LY: (
    <>
      {bands('#e70013', BLACK, '#239e46', 7)}
      {crescent(9.5, 7, 1.8, WHITE, BLACK)}
      {star(11.3, 7, 0.9, WHITE)}
    </>
  ),
};
