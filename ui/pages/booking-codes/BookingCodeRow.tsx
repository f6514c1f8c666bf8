import { Ban, Copy, Trash2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { ListedBookingCode } from '../../../host/handlers/booking-codes.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { formatInstant } from '../../shell/display/instants.ts';
import { Checkbox, CopyButton, Ltr, Menu, MenuItem, StatusBadge, useCopy } from '../../shell/kit/index.ts';
import { shownStatus } from './codes.ts';

const TONES = { active: 'success', expired: 'destructive', used: 'neutral', disabled: 'neutral' } as const;

interface BookingCodeRowProps {
  code: ListedBookingCode;
  box: ComponentProps<typeof Checkbox>;
  onDisable: () => void;
  onDelete: () => void;
}

export function BookingCodeRow({ code, box, onDisable, onDelete }: BookingCodeRowProps) {
  const { t } = useLanguage();
  const status = shownStatus(code);
  const copyLabel = t('booking_codes.actions.copy');
  const { copy } = useCopy({ copiedToast: t('booking_codes.toast.copied') });

  return (
    <tr className="*:py-1.5">
      <td className="tight">
        <Checkbox {...box} aria-label={code.code} />
      </td>
      <td>
        <div className="flex items-center gap-1">
          <bdi dir="ltr" className="code whitespace-nowrap text-ink">
            {code.code}
          </bdi>
          <CopyButton
            value={code.code}
            iconOnly
            variant="ghost"
            resetMs={1500}
            title={copyLabel}
            aria-label={copyLabel}
          />
        </div>
      </td>
      <td className="lines">{code.subject && <bdi>{code.subject.name}</bdi>}</td>
      <td className="lines">{code.teacher && <bdi>{code.teacher.name}</bdi>}</td>
      <td className="lines">{code.group && <bdi>{code.group.name}</bdi>}</td>
      <td className="end">
        <Ltr>{`${code.usedCount} / ${code.maxUses}`}</Ltr>
      </td>
      <td className="lines text-sm">
        <Ltr>{formatInstant(code.createdAt, 'MMM dd, yyyy HH:mm')}</Ltr>
      </td>
      <td className="lines text-sm">
        <Ltr>{formatInstant(code.expiresAt, 'MMM dd, yyyy HH:mm')}</Ltr>
      </td>
      <td>
        <StatusBadge variant={TONES[status]}>{t(`booking_codes.filter.${status}`)}</StatusBadge>
      </td>
      <td className="tight">
        <Menu>
          <MenuItem icon={Copy} onSelect={() => copy(code.code)}>
            {copyLabel}
          </MenuItem>
          {code.status === 'active' && (
            <MenuItem icon={Ban} onSelect={onDisable}>
              {t('booking_codes.actions.disable')}
            </MenuItem>
          )}
          <MenuItem icon={Trash2} danger onSelect={onDelete}>
            {t('booking_codes.actions.delete')}
          </MenuItem>
        </Menu>
      </td>
    </tr>
  );
}
