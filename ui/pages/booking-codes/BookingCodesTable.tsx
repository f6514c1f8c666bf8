import { Ban, Copy, Trash2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { ListedBookingCode } from '../../../host/handlers/booking-codes.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import type { List } from '../../shell/data/list.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import {
  Checkbox,
  CopyButton,
  Menu,
  MenuItem,
  StatusBadge,
  Table,
  useCopy,
  type useSelection,
} from '../../shell/kit/index.ts';
import { GroupName } from '../branches/index.ts';
import { shownStatus } from './codes.ts';

const TONES = { active: 'success', expired: 'destructive', used: 'neutral', disabled: 'neutral' } as const;

const COLUMNS = {
  box: 'box',
  code: { kind: 'text', width: 176 },
  subject: { kind: 'text', width: 84, grows: true },
  teacher: { kind: 'person', width: 100, grows: true },
  group: { kind: 'text', width: 168, grows: true },
  uses: 'number',
  created: { kind: 'date', className: 'lines text-sm' },
  expiry: { kind: 'date', className: 'lines text-sm' },
  status: { kind: 'status', width: 96 },
  actions: 'menu',
} as const;

interface BookingCodesTableProps {
  list: List<ListedBookingCode>;
  /** The checkbox that selects all. */
  all: ComponentProps<typeof Checkbox>;
  boxOf: ReturnType<typeof useSelection>['boxOf'];
  onDisable: (id: string) => void;
  onDelete: (id: string) => void;
}

export function BookingCodesTable({ list, all, boxOf, onDisable, onDelete }: BookingCodesTableProps) {
  const t = useVerticalT();
  return (
    <Table
      bare
      className="[&_td]:py-1.5"
      columns={COLUMNS}
      headOf={column =>
        column === 'box' ? (
          <Checkbox {...all} aria-label={t('common.select_all')} />
        ) : (
          t(`booking_codes.table.${column}`)
        )
      }
      rows={list.paged}
      cellsOf={code => ({
        box: !list.isGone(code) && <Checkbox {...boxOf([code.id])} aria-label={code.code} />,
        code: <Code code={code.code} />,
        subject: code.subject?.name,
        teacher: code.teacher?.name,
        group: code.group && <Group {...code.group} />,
        uses: `${code.usedCount} / ${code.maxUses}`,
        created: formatInstant(code.createdAt, 'MMM dd, yyyy HH:mm'),
        expiry: formatInstant(code.expiresAt, 'MMM dd, yyyy HH:mm'),
        status: list.isGone(code) ? (
          <StatusBadge>{t('booking_codes.toast.deleted')}</StatusBadge>
        ) : (
          <StatusBadge variant={TONES[shownStatus(code)]}>
            {t(`booking_codes.filter.${shownStatus(code)}`)}
          </StatusBadge>
        ),
        actions: !list.isGone(code) && (
          <CodeMenu code={code} onDisable={() => onDisable(code.id)} onDelete={() => onDelete(code.id)} />
        ),
      })}
    />
  );
}

/** With its term, since a group's copy for the next month has the same name. */
const Group = ({ name, branch, semester }: NonNullable<ListedBookingCode['group']>) => (
  <>
    <GroupName name={name} branch={branch} />
    {semester && (
      <p className="hint truncate" title={semester}>
        <bdi>{semester}</bdi>
      </p>
    )}
  </>
);

function Code({ code }: { code: string }) {
  const { t } = useLanguage();
  return (
    <div className="flex items-center gap-1">
      <bdi dir="ltr" className="code whitespace-nowrap text-ink">
        {code}
      </bdi>
      <CopyButton
        value={code}
        iconOnly
        variant="ghost"
        resetMs={1500}
        aria-label={t('booking_codes.actions.copy')}
      />
    </div>
  );
}

interface CodeMenuProps {
  code: ListedBookingCode;
  onDisable: () => void;
  onDelete: () => void;
}

function CodeMenu({ code, onDisable, onDelete }: CodeMenuProps) {
  const { t } = useLanguage();
  const { copy } = useCopy({ copiedToast: t('booking_codes.toast.copied') });
  return (
    <Menu>
      <MenuItem icon={Copy} onSelect={() => copy(code.code)}>
        {t('booking_codes.actions.copy')}
      </MenuItem>
      {/* Stays in its place, or whoever presses it again would meet "Delete" there. */}
      <MenuItem icon={Ban} disabled={code.status !== 'active'} onSelect={onDisable}>
        {t('booking_codes.actions.disable')}
      </MenuItem>
      <MenuItem icon={Trash2} danger onSelect={onDelete}>
        {t('booking_codes.actions.delete')}
      </MenuItem>
    </Menu>
  );
}
