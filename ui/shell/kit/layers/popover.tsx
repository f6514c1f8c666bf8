import { Popover as RadixPopover, Tooltip as RadixTooltip } from 'radix-ui';
import { type ReactElement, type ReactNode, useId, useLayoutEffect, useMemo, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { ignoreEarlyPresses } from './just-opened.ts';

interface PanelProps {
  /** In pixels; never wider than the window. */
  width?: number;
  /** Without padding, for a list that reaches the edges. */
  flush?: boolean;
  align?: 'start' | 'center' | 'end';
  'aria-label'?: string;
  children: ReactNode;
}

interface PopoverProps extends PanelProps {
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

/** A small panel beside the control that opens it. */
export const Popover = ({ trigger, open, onOpenChange, ...panel }: PopoverProps) => (
  <RadixPopover.Root open={open} onOpenChange={onOpenChange}>
    <RadixPopover.Trigger asChild>{trigger}</RadixPopover.Trigger>
    <Panel {...panel} />
  </RadixPopover.Root>
);

interface PointPopoverProps extends PanelProps {
  /** `clientX` and `clientY` of a click. */
  x: number;
  y: number;
  onClose: () => void;
}

/**
 * The same panel at a point. Render it only while it is open. Each point has a panel of its own, since the click that
 * opens the next one closes the last one.
 */
export const PointPopover = (props: PointPopoverProps) => (
  <PanelAtPoint key={`${props.x} ${props.y}`} {...props} />
);

function PanelAtPoint({ x, y, onClose, ...panel }: PointPopoverProps) {
  const [opener] = useState(document.activeElement as HTMLElement | null);
  const id = useId();
  // By this attribute, `ignoreEarlyPresses` knows the opener, so that a double click there doesn't close the panel.
  useLayoutEffect(() => {
    opener?.setAttribute('aria-controls', id);
    return () => opener?.removeAttribute('aria-controls');
  }, [opener, id]);
  const anchor = useMemo(() => ({ current: { getBoundingClientRect: () => new DOMRect(x, y) } }), [x, y]);
  function returnFocus() {
    // Not if a dialog that was opened from the panel has the focus.
    if (document.activeElement === document.body) opener?.focus({ preventScroll: true });
  }
  // Where there is more room, since it may grow when its content is loaded.
  const side = y > window.innerHeight / 2 ? 'top' : 'bottom';
  return (
    <RadixPopover.Root open onOpenChange={onClose}>
      <RadixPopover.Anchor virtualRef={anchor} />
      <Panel {...panel} id={id} side={side} onCloseAutoFocus={returnFocus} />
    </RadixPopover.Root>
  );
}

interface PlacedPanelProps extends PanelProps {
  id?: string;
  side?: 'top' | 'bottom';
  onCloseAutoFocus?: () => void;
}

function Panel({ width, flush, align = 'start', ...rest }: PlacedPanelProps) {
  const { dir } = useLanguage();
  return (
    <RadixPopover.Portal>
      <RadixPopover.Content
        {...rest}
        ref={ignoreEarlyPresses}
        dir={dir}
        className="menu popover floating"
        style={{ width, padding: flush ? 0 : undefined }}
        align={align}
        sideOffset={4}
        collisionPadding={8}
      />
    </RadixPopover.Portal>
  );
}

interface TooltipProps {
  text: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  children: ReactElement;
}

export function Tooltip({ text, side, children }: TooltipProps) {
  const { dir } = useLanguage();
  return (
    <RadixTooltip.Root>
      <RadixTooltip.Trigger asChild>{children}</RadixTooltip.Trigger>
      <RadixTooltip.Portal>
        <RadixTooltip.Content dir={dir} className="tooltip floating" side={side} sideOffset={6}>
          {text}
        </RadixTooltip.Content>
      </RadixTooltip.Portal>
    </RadixTooltip.Root>
  );
}
