/*
 * Shows texts that contain TeX, in three ways: rendered in place, as a preview under an input, and
 * as an explanation that leaves the formulas as typed. All rely on `splitMathText`, whose pieces
 * have a `tex` only if they are formulas. Until the renderer has loaded, `MathText` shows the raw
 * text.
 */
import { lazy, memo, Suspense } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { splitMathText } from './math-text.ts';

/**
 * The memo spares unchanged formulas a new rendering while the text around them is typed, as their
 * props are plain values.
 */
const Formula = memo(lazy(() => import('./Formula.tsx')));

/** A text with its TeX formulas rendered. KaTeX is loaded with the first formula. */
export const MathText = ({ text, className }: { text: string; className?: string }) => (
  <bdi className={className}>
    <Suspense fallback={text}>
      {splitMathText(text).map(({ index, whole, tex, display }) =>
        tex === undefined ? whole : <Formula key={index} tex={tex} display={display} />,
      )}
    </Suspense>
  </bdi>
);

export function MathPreview({ text, dir }: { text: string; dir?: 'ltr' | 'rtl' }) {
  const { t } = useLanguage();
  // Looks only for the sign, so a single "$" already opens the preview.
  if (!text.includes('$')) return null;
  return (
    <p
      dir={dir}
      className="mt-2 overflow-x-auto rounded-md border border-line-strong border-dashed px-3 py-2"
    >
      <span className="text-ink-3 text-xs">
        <bdi>{t('exams.questions.math_preview')}</bdi>:
      </span>{' '}
      <MathText text={text} />
    </p>
  );
}

/** Explains how to type formulas. Those in the explanation aren't rendered. */
export function MathHint() {
  const { t } = useLanguage();
  return (
    <p className="text-ink-3 text-sm">
      {splitMathText(t('exams.questions.math_hint')).map(({ index, whole, tex }) =>
        tex === undefined ? (
          whole
        ) : (
          <bdi key={index} dir="ltr" className="code">
            {whole}
          </bdi>
        ),
      )}
    </p>
  );
}
