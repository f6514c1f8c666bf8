import { Check, EllipsisVertical, type LucideIcon } from 'lucide-react';
import { DropdownMenu as Radix } from 'radix-ui';
import {
  type MouseEvent,
  type PointerEvent,
  type ReactElement,
  type ReactNode,
  useRef,
  useState,
} from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { IconButton } from '../button.tsx';
import { cx } from '../cx.ts';
import { ignoreEarlyPresses } from './just-opened.ts';
import { moveAtOnce } from './move-at-once.ts';

interface MenuProps {
  /** The button that opens the menu. By default three dots, named "Actions". */
  trigger?: ReactElement;
  align?: 'start' | 'end';
  children: ReactNode;
}

export function Menu({ trigger, align = 'end', children }: MenuProps) {
  const { t, dir } = useLanguage();
  const [open, setOpen] = useState(false);
  /** Found when the finger touches the button, since an open menu closes at once. */
  const opensByTap = useRef(false);
  return (
    // Not modal, so that a click outside also reaches what is there.
    <Radix.Root dir={dir} modal={false} open={open} onOpenChange={setOpen}>
      {/* A finger that touches the button may only be scrolling, and Radix would open the menu under it. */}
      <Radix.Trigger
        asChild
        onPointerDown={event => {
          if (!isTouch(event)) return;
          event.preventDefault();
          opensByTap.current = !open;
        }}
        onClick={event => isTouch(event) && setOpen(opensByTap.current)}
      >
        {trigger ?? <IconButton icon={EllipsisVertical} label={t('common.actions')} size="sm" />}
      </Radix.Trigger>
      <Radix.Portal>
        {/* A click in the menu must not count as a click on the row or card around it. */}
        <Radix.Content
          ref={ignoreEarlyPresses}
          className="menu floating"
          align={align}
          sideOffset={4}
          collisionPadding={8}
          onClick={event => event.stopPropagation()}
          onKeyDownCapture={moveAtOnce}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

const isTouch = ({ nativeEvent }: PointerEvent | MouseEvent) =>
  (nativeEvent as globalThis.PointerEvent).pointerType === 'touch';

interface MenuItemProps {
  icon?: LucideIcon;
  danger?: boolean;
  disabled?: boolean;
  /** The current choice, in a menu of alternatives. */
  selected?: boolean;
  onSelect: () => void;
  children: ReactNode;
}

export const MenuItem = ({ icon: Icon, danger, disabled, selected, onSelect, children }: MenuItemProps) => (
  <Radix.Item className={cx('menu-item', danger && 'danger')} disabled={disabled} onSelect={onSelect}>
    {Icon && <Icon />}
    {children}
    {selected && <Check className="end selected" />}
  </Radix.Item>
);

export const MenuLine = () => <Radix.Separator className="menu-line" />;
