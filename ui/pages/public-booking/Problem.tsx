import { Banner } from '../../shell/kit/index.ts';

const reveal = (box: HTMLElement | null) => {
  box?.scrollIntoView({ block: 'center' });
};

/** Scrolls the message into view: on a phone, the button that was pressed can be a screen below it. */
export const Problem = ({ text }: { text?: string | false }) =>
  text && (
    <div key={text} ref={reveal}>
      <Banner tone="danger">{text}</Banner>
    </div>
  );
