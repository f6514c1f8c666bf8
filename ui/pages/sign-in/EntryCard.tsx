import type { ReactNode } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import mark from '../../styles/mark.svg';

/** For the screens before the application, in front of a decorative week of lessons. */
export function EntryCard({
  title,
  subtitle,
  children,
}: Record<'title' | 'subtitle' | 'children', ReactNode>) {
  const { dir } = useLanguage();
  return (
    <div className="entry">
      <Week />
      <main className="card" dir={dir}>
        <header>
          <img src={mark} alt="Morvelo Pro" />
          <h1>{title}</h1>
          <p>{subtitle}</p>
        </header>
        {children}
      </main>
    </div>
  );
}

/** Tone, weekday, first hour, hours. */
const LESSONS = [
  ['sky', 1, 3, 3],
  ['lavender', 1, 11, 2],
  ['peach', 2, 7, 2],
  ['mint', 2, 13, 2],
  ['lavender', 6, 2, 2],
  ['mint', 6, 9, 3],
  ['peach', 7, 5, 2],
  ['rose', 7, 12, 2],
] as const;

const Week = () => (
  <div className="week" aria-hidden>
    {LESSONS.map(([tone, day, from, hours]) => (
      <i
        key={`${day}-${from}`}
        className={`tone-${tone}`}
        style={{ gridArea: `${from} / ${day} / span ${hours}` }}
      />
    ))}
  </div>
);
