import { Check, RotateCcw } from 'lucide-react';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { useList } from '../../shell/data/list.ts';
import {
  Banner,
  Button,
  Checkbox,
  Field,
  Ltr,
  Pagination,
  Select,
  type SelectProps,
  Table,
} from '../../shell/kit/index.ts';
import { BranchField } from '../branches/index.ts';
import { columnLabel, type ImportColumn, listed } from './configs.ts';
import type { Chosen } from './headings.ts';
import {
  canBeTicked,
  describeDoubt,
  doubtfulFirst,
  doubtOf,
  isDouble,
  isFaulty,
  type PreviewRow,
} from './recognize.ts';
import type { ImportSheet } from './sheet.ts';

interface ImportPreviewProps {
  fields: ImportColumn[];
  sheet: ImportSheet;
  onChoose: (chosen: Chosen) => void;
  rows: PreviewRow[];
  /** Grades in the sheet that the centre doesn't have. */
  unknownLevels?: string[];
  isTicked: (row: PreviewRow) => boolean;
  onTick: (row: PreviewRow, on: boolean) => void;
  /** Undefined if there is no branch to choose. */
  branch?: Pick<SelectProps, 'value' | 'onChange'>;
  onStartOver: () => void;
}

export function ImportPreview({
  fields,
  sheet,
  onChoose,
  rows,
  unknownLevels = [],
  isTicked,
  onTick,
  branch,
  onStartOver,
}: ImportPreviewProps) {
  const { t, language } = useLanguage();
  const list = useList(rows, { sort: doubtfulFirst, pageSize: 100 });
  const faulty = rows.filter(isFaulty).length;
  const doubles = rows.filter(row => isDouble(row) && canBeTicked(row)).length;
  const hidden = rows.filter(row => row.isHidden && canBeTicked(row)).length;
  const used = new Set(Object.values(sheet.chosen).flat());
  const unused = sheet.columns.filter(({ place }) => !used.has(place)).map(({ name }) => name);

  return (
    <>
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        {branch && (
          <div className="w-56">
            <BranchField {...branch} error={branch.value ? undefined : t('bulk_import.which_branch')} />
          </div>
        )}
        <div className="min-w-80 flex-1">
          <p className="font-medium" role="status">
            {rows.length} {t('bulk_import.rows_found')} ·{' '}
            <span className="text-success-ink">
              {rows.length - faulty} {t('bulk_import.valid')}
            </span>
            {faulty > 0 && (
              <>
                {' · '}
                <span className="text-danger-ink">
                  {faulty} {t('bulk_import.with_errors')}
                </span>
              </>
            )}
          </p>
          {doubles > 0 && (
            <p className="text-sm text-info-ink">{t('bulk_import.doubles', { count: doubles })}</p>
          )}
          {hidden > 0 && (
            <p className="text-sm text-info-ink">{t('bulk_import.hidden', { count: hidden })}</p>
          )}
          {unused.length > 0 && (
            <p className="text-sm text-ink-2">
              {t('bulk_import.ignored_columns', { columns: listed(unused, language) })}
            </p>
          )}
        </div>
        <Button variant="ghost" size="sm" icon={RotateCcw} onClick={onStartOver}>
          {t('bulk_import.start_over')}
        </Button>
      </div>

      {sheet.ofSeveral && <Banner tone="warning">{sheet.ofSeveral}</Banner>}
      {unknownLevels.length > 0 && (
        <Banner tone="warning">
          {t('bulk_import.unknown_levels', { levels: listed(unknownLevels, language) })}
        </Banner>
      )}

      <div key={list.pager.currentPage} className="min-w-0 *:max-h-[45vh] *:overflow-auto">
        <Table bare>
          <thead>
            <tr>
              <th className="tight py-2 align-top">#</th>
              {fields.map(field => (
                <th key={field.key} className="min-w-34 whitespace-normal py-2 align-top">
                  <ColumnChoice field={field} sheet={sheet} onChoose={onChoose} />
                </th>
              ))}
              <th className="py-2 align-top">{t('bulk_import.status')}</th>
            </tr>
          </thead>
          <tbody>
            {list.paged.map(row => (
              <tr key={row.rowNum} className={isFaulty(row) ? 'bg-danger-soft' : undefined}>
                <td className="num text-ink-2">
                  {canBeTicked(row) ? (
                    <Checkbox checked={isTicked(row)} onChange={on => onTick(row, on)} label={row.rowNum} />
                  ) : (
                    row.rowNum
                  )}
                </td>
                {fields.map(field => (
                  <Cell key={field.key} field={field} value={row.values[field.key]} />
                ))}
                <Verdict row={row} />
              </tr>
            ))}
          </tbody>
        </Table>
      </div>
      <Pagination {...list.pager} />
    </>
  );
}

interface ColumnChoiceProps extends Pick<ImportPreviewProps, 'sheet' | 'onChoose'> {
  field: ImportColumn;
}

function ColumnChoice({ field, sheet: { columns, chosen }, onChoose }: ColumnChoiceProps) {
  const { language } = useLanguage();
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const [first, second] = chosen[field.key] ?? [];
  const isEmpty = first === undefined;
  const hasSubstitute = isAcademic && chosen[field.academicSubstitute ?? '']?.length;
  const warning = isEmpty && !hasSubstitute && field.ifMissing;
  const list = (place: number | undefined, onChange: (place?: number) => void) => (
    <Select
      value={String(place ?? '')}
      onChange={value => onChange(value ? Number(value) : undefined)}
      options={[
        { value: '', label: t('bulk_import.no_column') },
        ...columns.map(column => ({
          value: String(column.place),
          label: <bdi className="line-clamp-2">{column.name}</bdi>,
        })),
      ]}
    />
  );
  const choose = (...places: (number | undefined)[]) =>
    onChoose({ ...chosen, [field.key]: places.filter(place => place !== undefined) });
  return (
    <>
      <Field
        label={columnLabel(field, language)}
        required={field.required}
        error={isEmpty && field.required && t('bulk_import.choose_column')}
        hint={warning && <span className="text-warning-ink">{t(warning)}</span>}
      >
        {list(first, place => choose(place, second))}
      </Field>
      {field.hasSecond && !isEmpty && (
        <Field label={t('bulk_import.if_no_number')}>{list(second, place => choose(first, place))}</Field>
      )}
    </>
  );
}

function Cell({ field, value = '' }: { field: ImportColumn; value?: string }) {
  const { language } = useLanguage();
  const shown = (language === 'ar' && field.inArabic?.(value)) || value;
  return (
    <td className="max-w-48 truncate" title={shown}>
      {shown ? field.isPhone ? <Ltr>{shown}</Ltr> : <bdi>{shown}</bdi> : '—'}
    </td>
  );
}

function Verdict({ row }: { row: PreviewRow }) {
  const t = useVerticalT();
  const { errors } = row;
  if (!isFaulty(row) && doubtOf(row)) {
    return (
      <td className="tight min-w-52 whitespace-normal py-1.5 text-sm text-ink-2">{describeDoubt(row, t)}</td>
    );
  }
  return (
    <td className="tight min-w-40 whitespace-normal text-sm text-danger-ink" title={errors.join('\n')}>
      {errors[0] ?? <Check className="text-success" role="img" aria-label={t('bulk_import.is_valid')} />}{' '}
      {errors.length > 1 && <Ltr>(+{errors.length - 1})</Ltr>}
    </td>
  );
}
