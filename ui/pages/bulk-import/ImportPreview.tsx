import { Check, RotateCcw } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useList } from '../../shell/data/list.ts';
import { Banner, Button, Checkbox, Ltr, Pagination, Table, useConfirm } from '../../shell/kit/index.ts';
import { type BulkImportConfig, columnLabel, type ImportColumn, listed } from './configs.ts';
import { isDouble, isFaulty, type Preview, type PreviewRow } from './recognize.ts';

interface ImportPreviewProps {
  config: BulkImportConfig;
  sheet: Preview;
  /** Rows that are there already are sent too. */
  withDoubles: boolean;
  onWithDoubles: (withDoubles: boolean) => void;
  onStartOver: () => void;
}

export function ImportPreview({
  config: { columns },
  sheet,
  withDoubles,
  onWithDoubles,
  onStartOver,
}: ImportPreviewProps) {
  const { rows } = sheet;
  const { t, language } = useLanguage();
  const [errorsOnly, setErrorsOnly] = useState(false);
  const list = useList(rows, { filter: row => !errorsOnly || isFaulty(row), pageSize: 100 });
  const faulty = rows.filter(isFaulty).length;
  const doubles = rows.filter(isDouble).length;
  const known = rows.filter(row => row.isKnown).length;

  const confirm = useConfirm();
  const askForDoubles = () =>
    confirm({
      title: t('bulk_import.doubles_title', { count: doubles }),
      body: t('bulk_import.doubles_body'),
      confirmText: t('bulk_import.doubles_confirm'),
      careful: true,
    });

  return (
    <>
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <p className="me-auto font-medium" role="status">
          {t('bulk_import.rows_found', { count: rows.length })} ·{' '}
          <span className="text-success-ink">{t('bulk_import.valid', { count: rows.length - faulty })}</span>
          {faulty > 0 && (
            <>
              {' · '}
              <span className="text-danger-ink">{t('bulk_import.with_errors', { count: faulty })}</span>
            </>
          )}
          {known > 0 && ` · ${t('bulk_import.known', { count: known })}`}
          {doubles > known && ` · ${t('bulk_import.repeated', { count: doubles - known })}`}
        </p>
        {doubles > 0 && (
          <Checkbox
            checked={withDoubles}
            onChange={async wanted => onWithDoubles(wanted && (await askForDoubles()))}
            label={t('bulk_import.with_doubles')}
          />
        )}
        {faulty > 0 && (
          <Checkbox checked={errorsOnly} onChange={setErrorsOnly} label={t('bulk_import.errors_only')} />
        )}
        <Button variant="ghost" size="sm" icon={RotateCcw} onClick={onStartOver}>
          {t('bulk_import.start_over')}
        </Button>
      </div>

      <Remarks columns={columns} sheet={sheet} />

      <div key={list.pager.currentPage} className="min-w-0 *:max-h-[45vh] *:overflow-auto">
        <Table bare>
          <thead>
            <tr>
              <th className="tight">#</th>
              {columns.map(column => (
                <th key={column.key}>{columnLabel(column, language)}</th>
              ))}
              <th>{t('bulk_import.status')}</th>
            </tr>
          </thead>
          <tbody>
            {list.paged.map(row => (
              <tr key={row.rowNum} className={isFaulty(row) ? 'bg-danger-soft' : undefined}>
                <td className="num text-ink-2">{row.rowNum}</td>
                {columns.map(column => (
                  <Cell key={column.key} column={column} value={row.values[column.key]} />
                ))}
                <Verdict {...row} />
              </tr>
            ))}
          </tbody>
        </Table>
      </div>
      <Pagination {...list.pager} />
    </>
  );
}

function Cell({ column, value = '' }: { column: ImportColumn; value?: string }) {
  const { language } = useLanguage();
  const shown = (language === 'ar' && column.inArabic?.(value)) || value;
  return (
    <td className="max-w-48 truncate" title={shown}>
      {shown ? <bdi>{shown}</bdi> : '—'}
    </td>
  );
}

function Verdict(row: PreviewRow) {
  const { t } = useLanguage();
  const { errors, isKnown, isParked, repeats = 0 } = row;
  if (isDouble(row)) {
    const found = t(isParked ? 'bulk_import.is_parked' : 'bulk_import.is_known');
    return (
      <td className="whitespace-normal text-sm text-ink-2">
        {isKnown ? found : t('bulk_import.repeats', { row: repeats })}
      </td>
    );
  }
  return (
    <td className="min-w-40 whitespace-normal text-sm text-danger-ink" title={errors.join('\n')}>
      {errors[0] ?? <Check className="text-success" role="img" aria-label={t('bulk_import.is_valid')} />}{' '}
      {errors.length > 1 && <Ltr>(+{errors.length - 1})</Ltr>}
    </td>
  );
}

/** What concerns the sheet rather than one of its rows. */
function Remarks({ columns, sheet }: { columns: ImportColumn[]; sheet: Preview }) {
  const { t, language } = useLanguage();
  const { ofSeveral, ignored, ignoredPhones, unknownLevels } = sheet;
  const phoneColumns = columns.filter(({ prefers }) => prefers).map(column => columnLabel(column, language));
  return (
    <>
      {ofSeveral && <Banner tone="warning">{ofSeveral}</Banner>}
      {ignoredPhones.length > 0 && (
        <Banner tone="danger">
          {t('bulk_import.ignored_phones', {
            columns: listed(ignoredPhones, language),
            names: listed(phoneColumns, language),
          })}
        </Banner>
      )}
      {ignored.length > 0 && (
        <Banner tone="warning">
          {t('bulk_import.ignored_columns', { columns: listed(ignored, language) })}
        </Banner>
      )}
      {unknownLevels.length > 0 && (
        <Banner tone="warning">
          {t('bulk_import.unknown_levels', { levels: listed(unknownLevels, language) })}
        </Banner>
      )}
    </>
  );
}
