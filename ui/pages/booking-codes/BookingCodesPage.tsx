import { Layers, Plus, Trash2 } from 'lucide-react';
import { useReducer, useState } from 'react';
import { NavLink } from 'react-router-dom';
import type { ListedBookingCode } from '../../../host/handlers/booking-codes.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Banner,
  Button,
  Card,
  FilterPills,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
  SelectionBar,
  useSelection,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { loadFormConfig, paymentOffer } from '../public-booking/index.ts';
import { BookingCodesTable } from './BookingCodesTable.tsx';
import { groupsOf, isTermMeant, shownStatus } from './codes.ts';
import { GenerateDialog } from './GenerateDialog.tsx';

const FILTERS = ['all', 'active', 'disabled', 'expired'] as const;

async function load() {
  const [codes, groups, offer, form] = await Promise.all([
    api.bookingCodes.list(),
    api.groups.list({ asShown: true }),
    api.subjects.listPublicTree({ asShown: true }),
    loadFormConfig(),
  ]);
  const offered = offer.flatMap(({ subjects }) => subjects).flatMap(subject => subject.groups);
  const forMembers = new Set(offered.filter(({ membersOnly }) => membersOnly).map(({ id }) => id));
  return {
    codes,
    groups: groups.map(group => ({ ...group, membersOnly: forMembers.has(group.id) })),
    codesAccepted: paymentOffer(form).methods.includes('booking_code'),
  };
}

export default function BookingCodesPage() {
  const t = useVerticalT();
  const { has } = useAuthz();
  const [filter, setFilter] = useState<(typeof FILTERS)[number]>('all');
  const [dialog, setDialog] = useState<'single' | 'bulk'>();
  const [view, showAnew] = useReducer((times: number) => times + 1, 0);
  const selection = useSelection();

  const loaded = useOperation(load, [], {
    failed: 'booking_codes.toast.load_failed',
    silent: true,
  });
  const { data, reload, setData } = loaded;
  const list = useList(data?.codes, {
    searchIn: ({ code, group, subject, teacher }, search) => [
      code,
      group?.semester && isTermMeant(group.semester, search)
        ? `${group.name}\n${group.semester}`
        : group?.name,
      subject?.name,
      teacher?.name,
    ],
    together: true,
    filter: code => filter === 'all' || shownStatus(code) === filter,
    pageSize: 10,
    // The menus ask nothing: if a deleted code left its place, the next press would disable another family's card.
    inPlace: `${filter} ${view}`,
  });

  const changeCodes = (change: (codes: ListedBookingCode[]) => ListedBookingCode[]) =>
    setData(last => ({ ...last, codes: change(last.codes) }));
  function drop(ids: string[]) {
    changeCodes(codes => codes.filter(({ id }) => !ids.includes(id)));
    selection.boxOf(ids).onChange(false);
  }

  const disable = useAction((id: string) => api.bookingCodes.disable(id), {
    done: 'booking_codes.toast.disabled',
    failed: 'booking_codes.toast.disable_failed',
    after: disabled =>
      changeCodes(codes => codes.map(code => (code.id === disabled.id ? { ...code, ...disabled } : code))),
  });
  const remove = useAction((id: string) => api.bookingCodes.delete(id), {
    done: 'booking_codes.toast.deleted',
    failed: 'booking_codes.toast.delete_failed',
    after: (_, id) => drop([id]),
  });
  const removeMany = useAction((ids: string[]) => api.bookingCodes.deleteMany(ids), {
    done: ({ count }) => ({ key: 'booking_codes.toast.bulk_deleted', params: { count } }),
    failed: 'booking_codes.toast.bulk_delete_failed',
    after(_, ids) {
      drop(ids);
      showAnew();
    },
  });

  const selected = data?.codes.filter(({ id }) => selection.has(id)) ?? [];
  const foundIds = list.found.filter(code => !list.isGone(code)).map(({ id }) => id);
  /** Drops what was selected under another filter, so that no hidden code is deleted. */
  const selectAll = (on: boolean) => selection.selectOnly(on ? foundIds : []);

  /** Reloads the groups, since the dialog marks those that are full. */
  function openDialog(kind: 'single' | 'bulk') {
    setDialog(kind);
    reload();
  }

  const generate = (
    <Button variant="primary" icon={Plus} onClick={() => openDialog('single')}>
      {t('booking_codes.generate_btn')}
    </Button>
  );
  return (
    <>
      <PageHeader
        icon={PAGES.bookingCodes.icon}
        tone={PAGES.bookingCodes.accent}
        title={t('booking_codes.page_title')}
        subtitle={t('booking_codes.page_subtitle')}
        actions={
          <>
            <Button icon={Layers} onClick={() => openDialog('bulk')}>
              {t('booking_codes.bulk_generate_btn')}
            </Button>
            {generate}
          </>
        }
      />
      {data && !data.codesAccepted && (
        <Banner
          tone="warning"
          action={
            has('settings.manage') && (
              <NavLink to={PAGES.forms.to} className="btn btn-outline btn-sm">
                {t('booking_codes.not_taken.switch_on')}
              </NavLink>
            )
          }
        >
          {t('booking_codes.not_taken.body')}
        </Banner>
      )}
      <Filters>
        <SearchField {...list.search} placeholder={t('booking_codes.search_placeholder')} />
        <FilterPills
          options={FILTERS}
          value={filter}
          onChange={setFilter}
          labelOf={name => t(`booking_codes.filter.${name}`)}
        />
      </Filters>
      <Pending operation={loaded} />
      {data && (
        <Card flush title={t('booking_codes.list_title', { count: list.count })}>
          <BookingCodesTable
            list={list}
            all={{ checked: selection.boxOf(foundIds).checked, onChange: selectAll }}
            boxOf={selection.boxOf}
            onDisable={disable}
            onDelete={remove}
          />
          {list.found.length === 0 && (
            <EmptyList
              list={list}
              icon={PAGES.bookingCodes.icon}
              title={t('booking_codes.empty')}
              action={generate}
            />
          )}
        </Card>
      )}
      <Pagination {...list.pager} itemLabel={t('nav.booking_codes')} />

      {selection.ids.length > 0 && (
        <SelectionBar
          label={t('booking_codes.selected_count', { count: selection.ids.length })}
          // Deleting asks nothing, and "Group 1" also finds the codes of Group 10.
          hint={groupsOf(selected).join(t('common.list_separator'))}
          onClear={selection.clear}
        >
          <Button
            size="sm"
            variant="danger"
            icon={Trash2}
            busy={removeMany.busy}
            onClick={() => removeMany(selection.ids)}
          >
            {t('booking_codes.delete_selected')}
          </Button>
        </SelectionBar>
      )}
      {(['single', 'bulk'] as const).map(kind => (
        <GenerateDialog
          key={kind}
          bulk={kind === 'bulk'}
          open={dialog === kind}
          groups={data?.groups ?? []}
          onSaved={() => reload().then(showAnew)}
          onClose={() => setDialog(undefined)}
        />
      ))}
    </>
  );
}
