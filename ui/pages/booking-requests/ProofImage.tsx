import { type MouseEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { cx } from '../../shell/kit/index.ts';

/** A press enlarges that place: what has to be read can be the screen of a phone in a photo. */
export function ProofImage({ src, onError }: { src: string; onError: () => void }) {
  const { t } = useLanguage();
  const [isLarge, setLarge] = useState(false);

  function resize({ currentTarget: picture, clientX, clientY, detail }: MouseEvent) {
    if (detail > 1) return; // a double click would undo itself
    const before = picture.getBoundingClientRect();
    flushSync(() => setLarge(!isLarge));
    const after = picture.getBoundingClientRect();
    const scale = after.width / before.width;
    picture.parentElement?.scrollBy(
      after.left + (clientX - before.left) * scale - clientX,
      after.top + (clientY - before.top) * scale - clientY,
    );
  }

  return (
    <button
      type="button"
      onClick={resize}
      className={cx('block', isLarge ? 'w-[300%] cursor-zoom-out' : 'w-full cursor-zoom-in')}
    >
      <img
        src={src}
        alt={t('booking_requests.proof_alt')}
        className="w-full rounded-md bg-white"
        onError={onError}
      />
    </button>
  );
}
