import { CircleAlert, CircleCheck } from 'lucide-react';
import type { ImportResult } from '../../../host/lib/import/batch.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Banner, IconTile } from '../../shell/kit/index.ts';
import { describeFailure } from './failures.ts';

const LISTED = 20;

export function ImportOutcome({ successCount, failures }: ImportResult) {
  const t = useVerticalT();
  return (
    <>
      <p className="flex items-center gap-3 font-medium" role="status">
        {successCount > 0 ? <IconTile icon={CircleCheck} tone="success" /> : <IconTile icon={CircleAlert} />}
        {successCount} {t('bulk_import.imported')}
      </p>
      {failures.length > 0 && (
        <Banner tone="danger">
          <p className="font-medium">
            {failures.length} {t('bulk_import.failed')}
          </p>
          <ul className="mt-1 text-sm">
            {failures.slice(0, LISTED).map(({ rowNum, message }) => (
              <li key={rowNum + message}>
                {t('bulk_import.failure_line', { row: rowNum, message: describeFailure(message, t) })}
              </li>
            ))}
            {failures.length > LISTED && (
              <li>{t('bulk_import.more_failures', { count: failures.length - LISTED })}</li>
            )}
          </ul>
        </Banner>
      )}
    </>
  );
}
