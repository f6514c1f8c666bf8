import { CircleAlert, CircleCheck, Info, LucideProvider, TriangleAlert, X } from 'lucide-react';
import { Direction, Tooltip } from 'radix-ui';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { Toaster, type ToastT, useSonner } from 'sonner';
import { useLanguage } from '../contexts/language.tsx';
import { ConfirmProvider } from './layers/confirm.tsx';
import { useLostFocus } from './lost-focus.ts';
import { rest, SLIDE_MS, useStrayPresses } from './stray-presses.ts';
import { useWholeTexts } from './whole-texts.ts';

/** What the controls need around them. Mounted once, inside the language's provider. */
export function KitProvider({ children }: { children: ReactNode }) {
  const { dir } = useLanguage();
  useLostFocus();
  useStrayPresses();
  useWholeTexts();
  return (
    <LucideProvider className="icon">
      <Direction.Provider dir={dir}>
        <Tooltip.Provider delayDuration={400}>
          <ConfirmProvider>{children}</ConfirmProvider>
          <AppToaster />
        </Tooltip.Provider>
      </Direction.Provider>
    </LucideProvider>
  );
}

const MOST_SHOWN = 4;

/** Such a toast would hide those behind it until they are gone. */
const staysLong = ({ action, duration = 0 }: ToastT) => Boolean(action) || duration > 5000;

/**
 * What lies under toasts ends above them, or they would hide the names and buttons that are needed next. The page does
 * so for those that stay long only: it is larger than they are, and can be scrolled.
 */
function useRoomFor(toasts: ToastT[]) {
  const last = useRef(0);
  useLayoutEffect(() => {
    const height = heightOf(toasts);
    const page = document.querySelector('.page:not(.leaving)');
    const place = page?.scrollTop;
    const layers = [...document.querySelectorAll<HTMLElement>('.dialog, .selection-bar')];
    const ends = layers.map(endOf);
    for (const layer of layers) keepRoom(layer.closest<HTMLElement>('.scrim') ?? layer, last.current, height);
    const root = document.documentElement.style;
    root.setProperty('--toasts', `${height}px`);
    root.setProperty('--lasting-toasts', toasts.some(staysLong) ? `${height}px` : '0px');
    last.current = height;
    if (page && page.scrollTop !== place) rest(page, SLIDE_MS);
    for (const [i, layer] of layers.entries()) if (endOf(layer) !== ends[i]) rest(layer, SLIDE_MS);
  }, [toasts]);
}

const endOf = ({ offsetTop, offsetHeight }: HTMLElement) => offsetTop + offsetHeight;

/** Once it has made room it stays where it is: when the toasts go, nothing moves under a press. */
function keepRoom({ style }: HTMLElement, before: number, now: number) {
  const kept = Number.parseFloat(style.getPropertyValue('--room')) || before;
  style.setProperty('--room', `${Math.max(kept, now)}px`);
}

/** With the gaps below and above. Those that go soon lie on each other, and only the edges of the others show. */
function heightOf(toasts: ToastT[]) {
  const [front] = document.querySelectorAll<HTMLElement>('[data-sonner-toast]:not([data-removed=true])');
  if (!front || toasts.length === 0) return 0;
  const spread = document.querySelector<HTMLElement>('.toasts');
  const edges = 14 * (Math.min(toasts.length, MOST_SHOWN) - 1);
  return 28 + (spread ? spread.offsetHeight : front.offsetHeight + edges);
}

/** Shows what `toast.success(…)` and its siblings of sonner are given. */
function AppToaster() {
  const { t, dir, isRTL } = useLanguage();
  const { toasts } = useSonner();
  useRoomFor(toasts);
  return (
    <Toaster
      className={toasts.some(staysLong) ? 'toasts' : undefined}
      expand={toasts.some(staysLong)}
      visibleToasts={MOST_SHOWN}
      position="bottom-right"
      // In Arabic the sidebar stands there, with the button that folds it.
      offset={{ right: isRTL ? 'calc(var(--sidebar-w) + 16px)' : 24, bottom: 16 }}
      dir={dir}
      closeButton
      containerAriaLabel={t('header.notifications')}
      icons={{
        success: <CircleCheck />,
        error: <CircleAlert />,
        warning: <TriangleAlert />,
        info: <Info />,
        close: <X />,
      }}
      toastOptions={{
        unstyled: true,
        closeButtonAriaLabel: t('common.close'),
        classNames: {
          toast: 'toast',
          success: 'tone-success',
          error: 'tone-danger',
          warning: 'tone-warning',
          info: 'tone-info',
          closeButton: 'btn btn-icon btn-ghost btn-sm',
          actionButton: 'btn btn-outline btn-sm',
          cancelButton: 'btn btn-ghost btn-sm',
        },
      }}
    />
  );
}
