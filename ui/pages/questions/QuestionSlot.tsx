import { memo, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { type CardProps, QuestionEditorCard } from './QuestionEditorCard.tsx';

/** Enough to fill the window until the positions are measured. */
const DRAWN_AT_ONCE = 3;
const USUAL_HEIGHT = 440;

/**
 * Draws a card only near the visible part of a long list. A card that was used stays, so that scrolling interrupts no
 * edit, upload or drag.
 */
export const QuestionSlot = memo(({ isNew, ...props }: CardProps & { isNew: boolean }) => {
  const { position, question } = props;
  const drafts = useDrafts();
  const [used, setUsed] = useState(() => drafts.has(question.id));
  const { ref, near, height } = useNearView(isNew || position <= DRAWN_AT_ONCE);
  const keep = () => setUsed(true);

  return (
    <div ref={ref} data-q-id={question.id} onFocusCapture={keep} onDropCapture={keep}>
      {near || used ? (
        <QuestionEditorCard {...props} />
      ) : (
        // Keeps the text for the window's search and for screen readers.
        <p className="p-4 text-ink-3" style={{ minHeight: height }}>
          {`#${position} ${question.questionText ?? ''} ${question.questionTextAr ?? ''}`}
        </p>
      )}
    </div>
  );
});

/** `height` is what the card last had. The placeholder takes it, so that the page doesn't jump. */
function useNearView(atFirst: boolean) {
  const ref = useRef<HTMLDivElement>(null);
  const [seen, setSeen] = useState({ near: atFirst, height: USUAL_HEIGHT });
  useEffect(() => {
    const observer = new IntersectionObserver(
      entries => {
        for (const { isIntersecting: near, boundingClientRect } of entries) {
          setSeen(last => (last.near === near ? last : { near, height: boundingClientRect.height }));
        }
      },
      { rootMargin: '100% 0px', scrollMargin: '100% 0px' },
    );
    if (ref.current) observer.observe(ref.current);
    // On paper, all questions have their options.
    const draw = () => flushSync(() => setSeen(last => ({ ...last, near: true })));
    window.addEventListener('beforeprint', draw);
    return () => {
      observer.disconnect();
      window.removeEventListener('beforeprint', draw);
    };
  }, []);
  return { ref, ...seen };
}
