import { CircleAlert, CircleCheck, Info, LucideProvider, TriangleAlert, X } from 'lucide-react';
import { Direction, Tooltip } from 'radix-ui';
import type { ReactNode } from 'react';
import { Toaster, type ToastT, useSonner } from 'sonner';
import { useLanguage } from '../contexts/language.tsx';
import { useClicksIntoTexts } from './clicks-into-texts.ts';
import { useCopiedTexts } from './copied-texts.ts';
import { ConfirmProvider } from './layers/confirm.tsx';
import { useWholeTexts } from './whole-texts.ts';
import { useWriting } from './writing.ts';

/** Needed by the controls. Mounted once, inside `LanguageProvider`. */
export function KitProvider({ children }: { children: ReactNode }) {
  const { dir } = useLanguage();
  useClicksIntoTexts();
  useWriting();
  useWholeTexts();
  useCopiedTexts();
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

/** While such a toast is shown, the others are shown beside it, not behind it. Spinners have no end, and are stacked. */
const staysLong = ({ action, duration = 0 }: ToastT) =>
  Boolean(action) || (duration > 5000 && Number.isFinite(duration));

/** Shows the toasts of `toast.success(…)` and the like. */
function AppToaster() {
  const { t, dir, isRTL } = useLanguage();
  const { toasts } = useSonner();
  const side = isRTL ? 'right' : 'left';
  return (
    <Toaster
      className={toasts.some(staysLong) ? 'toasts' : undefined}
      expand={toasts.some(staysLong)}
      visibleToasts={4}
      // Beside the sidebar, where rows and dialogs begin: their buttons are at the end.
      position={`bottom-${side}`}
      offset={{ [side]: 'calc(var(--sidebar-w) + 16px)', bottom: 16 }}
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
