import { memo, useEffect, useRef, useState } from 'react';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { type CardProps, QuestionEditorCard } from './QuestionEditorCard.tsx';

/** They fill the window before anything has been measured. */
const DRAWN_AT_ONCE = 3;
const USUAL_HEIGHT = 440;

/**
 * A question's place in a list of hundreds. Its card is drawn while it is within a window's height of the view,
 * and for good once it was used: an edit, an upload or a drag never loses its card to scrolling.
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
        // Its words stay, for the window's search and for screen readers.
        <p className="p-4 text-ink-3" style={{ minHeight: height }}>
          {`#${position} ${question.questionText ?? ''} ${question.questionTextAr ?? ''}`}
        </p>
      )}
    </div>
  );
});

/** `height` is the element's when it left, so that what stands in for it moves nothing. */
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
    return () => observer.disconnect();
  }, []);
  return { ref, ...seen };
}
