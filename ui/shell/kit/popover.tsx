/*
 * Wraps Radix's popover and tooltip with the app's classes, distances and text direction. Both put
 * their panel into a portal at the end of the page, where it can't inherit the direction of the
 * place it was opened from, so `dir` is passed to it by hand.
 */
import { Popover as RadixPopover, Tooltip as RadixTooltip } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { useLanguage } from '../contexts/language.tsx';

interface PopoverProps {
  /**
   * Must be one element that accepts props and a ref, because `asChild` merges Radix's handlers
   * into it instead of adding a button.
   */
  trigger: ReactElement;
  /**
   * Left out, Radix keeps the state itself. If it is given, `onOpenChange` has to update it, or
   * the panel won't open or close.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  align?: 'start' | 'center' | 'end';
  children: ReactNode;
}

/** A small panel beside the control that opens it. */
export function Popover({ trigger, open, onOpenChange, align = 'start', children }: PopoverProps) {
  const { dir } = useLanguage();
  return (
    <RadixPopover.Root open={open} onOpenChange={onOpenChange}>
      <RadixPopover.Trigger asChild>{trigger}</RadixPopover.Trigger>
      <RadixPopover.Portal>
        <RadixPopover.Content
          dir={dir}
          className="menu popover floating"
          align={align}
          sideOffset={4}
          collisionPadding={8}
        >
          {children}
        </RadixPopover.Content>
      </RadixPopover.Portal>
    </RadixPopover.Root>
  );
}

interface TooltipProps {
  text: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  children: ReactElement;
}

/**
 * Radix throws unless a `Tooltip.Provider` stands above this in the tree.
 */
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
