import { Check, Copy } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { toast } from 'sonner';
import { useLanguage } from '../contexts/language.tsx';
import { Button, type ButtonProps } from './button.tsx';
import { cx } from './cx.ts';

interface CopyButtonProps
  extends Pick<ButtonProps, 'variant' | 'size' | 'disabled' | 'title' | 'className' | 'dir' | 'aria-label'> {
  /** The text, or a function that produces it at the moment of the click. */
  value: string | (() => string | Promise<string>);
  label?: string;
  copiedLabel?: string;
  copiedToast?: string;
  iconOnly?: boolean;
  /** No toast on success; a failure is always shown. */
  silent?: boolean;
  resetMs?: number;
}

export function CopyButton({
  value,
  label,
  copiedLabel,
  copiedToast,
  iconOnly,
  silent,
  resetMs,
  size = 'sm',
  className,
  ...rest
}: CopyButtonProps) {
  const { t } = useLanguage();
  const { copied, copy } = useCopy({ copiedToast, silent, resetMs });
  const text = copied ? (copiedLabel ?? t('common.copied')) : (label ?? t('common.copy'));
  return (
    <Button
      aria-label={text}
      title={iconOnly ? text : undefined}
      {...rest}
      size={size}
      icon={copied ? Check : Copy}
      className={cx(iconOnly && 'btn-icon', copied && 'copied', className)}
      onClick={event => {
        event.stopPropagation();
        // After an approval this button stands where 'Approve' was, and a double click there would copy too.
        if (event.detail < 2) copy(value);
      }}
    >
      {!iconOnly && text}
    </Button>
  );
}

type CopyOptions = Pick<CopyButtonProps, 'copiedToast' | 'silent' | 'resetMs'>;

/** For other controls than `CopyButton`. `copied` is true for a moment. */
export function useCopy({ copiedToast, silent, resetMs = 1800 }: CopyOptions) {
  const { t } = useLanguage();
  const [copied, setCopied] = useState(false);
  const timer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(value: CopyButtonProps['value']) {
    try {
      const text = typeof value === 'function' ? await value() : value;
      if (!text) return;
      await navigator.clipboard.writeText(text);
    } catch (error) {
      console.error('[CopyButton] copy failed:', error);
      toast.error(t('common.copy_failed'));
      return;
    }
    setCopied(true);
    if (!silent) toast.success(copiedToast ?? t('common.copied'));
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => setCopied(false), resetMs);
  }

  return { copied, copy };
}
