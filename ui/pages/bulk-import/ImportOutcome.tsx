import { CircleAlert, CircleCheck } from 'lucide-react';
import type { ImportResult } from '../../../host/lib/import/batch.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Banner, IconTile } from '../../shell/kit/index.ts';
import { describeFailure } from './failures.ts';
import { isDouble, isFaulty, type PreviewRow } from './recognize.ts';

const LISTED = 20;

interface ImportOutcomeProps extends ImportResult {
  /** The whole sheet, also what was never sent. */
  rows: PreviewRow[];
  withDoubles: boolean;
}

export function ImportOutcome({ successCount, failures, rows, withDoubles }: ImportOutcomeProps) {
  const t = useVerticalT();
  const left = withDoubles ? [] : rows.filter(isDouble);
  const known = left.filter(row => row.isKnown).length;
  const faulty = rows.filter(isFaulty);
  return (
    <>
      <p className="flex items-center gap-3 font-medium" role="status">
        {successCount > 0 ? <IconTile icon={CircleCheck} tone="success" /> : <IconTile icon={CircleAlert} />}
        {t('bulk_import.imported', { count: successCount })}
      </p>
      {known > 0 && <Banner tone="info">{t('bulk_import.known_left_out', { count: known })}</Banner>}
      {left.length > known && (
        <Banner tone="info">{t('bulk_import.repeated_left_out', { count: left.length - known })}</Banner>
      )}
      {failures.length > 0 && (
        <Banner tone="danger">
          <RowList
            title={t('bulk_import.failed', { count: failures.length })}
            rows={failures.map(failure => ({ rowNum: failure.rowNum, why: describeFailure(failure, t) }))}
          />
        </Banner>
      )}
      {faulty.length > 0 && (
        <Banner tone="warning">
          <RowList
            title={t('bulk_import.left_out', { count: faulty.length })}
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
      <p className="font-medium">{title}</p>
      <ul className="mt-1 text-sm">
        {rows.slice(0, LISTED).map(({ rowNum, why }) => (
          <li key={rowNum + why}>{t('bulk_import.failure_line', { row: rowNum, message: why })}</li>
        ))}
        {rows.length > LISTED && <li>{t('bulk_import.more_failures', { count: rows.length - LISTED })}</li>}
      </ul>
    </>
  );
}
