import { CircleAlert, CircleCheck } from 'lucide-react';
import type { ImportResult } from '../../../host/lib/import/batch.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Banner, IconTile } from '../../shell/kit/index.ts';
import { describeFailure } from './failures.ts';
import { describeDoubt, doubtfulFirst, type PreviewRow } from './recognize.ts';

const LISTED = 20;

export interface Outcome extends ImportResult {
  /** Rows that may exist already, and that the user didn't tick. */
  leftOut: PreviewRow[];
  faulty: PreviewRow[];
}

export function ImportOutcome({ successCount, failures, leftOut, faulty }: Outcome) {
  const t = useVerticalT();
  return (
    <>
      <p className="flex items-center gap-3 font-medium" role="status">
        {successCount > 0 ? <IconTile icon={CircleCheck} tone="success" /> : <IconTile icon={CircleAlert} />}
        {successCount} {t('bulk_import.imported')}
      </p>
      {leftOut.length > 0 && (
        <Banner tone="info">
          <RowList
            title={t('bulk_import.unticked')}
            rows={leftOut
              .toSorted(doubtfulFirst)
              .map(row => ({ rowNum: row.rowNum, why: describeDoubt(row, t) }))}
          />
        </Banner>
      )}
      {failures.length > 0 && (
        <Banner tone="danger">
          <RowList
            title={t('bulk_import.failed')}
            rows={failures.map(failure => ({ rowNum: failure.rowNum, why: describeFailure(failure, t) }))}
          />
        </Banner>
      )}
      {faulty.length > 0 && (
        <Banner tone="warning">
          <RowList
            title={t('bulk_import.left_out')}
            rows={faulty.map(({ rowNum, errors }) => ({
              rowNum,
              why: errors.join(t('bulk_import.refused.separator')),
            }))}
          />
        </Banner>
      )}
    </>
  );
}

function RowList({ title, rows }: { title: string; rows: { rowNum: number; why: string }[] }) {
  const t = useVerticalT();
  return (
    <>
      <p className="font-medium">
        {rows.length} {title}
      </p>
      <ul className="mt-1 text-sm">
        {rows.slice(0, LISTED).map(({ rowNum, why }) => (
          <li key={rowNum + why}>{t('bulk_import.failure_line', { row: rowNum, message: why })}</li>
        ))}
        {rows.length > LISTED && <li>{t('bulk_import.more_failures', { count: rows.length - LISTED })}</li>}
      </ul>
    </>
  );
}
