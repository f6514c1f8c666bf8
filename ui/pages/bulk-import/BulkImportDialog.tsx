import { Upload } from 'lucide-react';
import { useState } from 'react';
import type { ImportResult } from '../../../host/lib/import/batch.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { isLostConnection } from '../../shell/data/errors.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  LoadingState,
} from '../../shell/kit/index.ts';
import { ChooseFile } from './ChooseFile.tsx';
import type { BulkImportConfig } from './configs.ts';
import { ImportOutcome } from './ImportOutcome.tsx';
import { ImportPreview } from './ImportPreview.tsx';
import { parseImportFile } from './parse.ts';
import { isDouble, isFaulty, type Preview, recognizeSheet } from './recognize.ts';
import type { ParsedRow } from './rows.ts';

interface BulkImportDialogProps {
  config: BulkImportConfig;
  /** At least one row went in. */
  onImported: () => void;
  onClose: () => void;
}

export function BulkImportDialog({ config, onImported, onClose }: BulkImportDialogProps) {
  const { t, language } = useLanguage();
  const { branchFilter } = useBranch();
  const [fileError, setFileError] = useState<string>();
  const [sheet, setSheet] = useState<Preview>();
  const [withDoubles, setWithDoubles] = useState(false);
  const [result, setResult] = useState<ImportResult>();
  const choose = ({ rows }: Preview) => rows.filter(row => !isFaulty(row) && (withDoubles || !isDouble(row)));
  const chosen = sheet ? choose(sheet) : [];

  const parse = useAction(
    async (file: File) => {
      setFileError(undefined);
      const parsed = await parseImportFile(file, config, language);
      setSheet(await recognizeSheet(parsed, config, branchFilter));
    },
    { failed: 'bulk_import.err_parse', tell: setFileError },
  );
  const submit = useAction(
    async (shown: Preview) => {
      // A try whose answer was lost, or another desk, may have stored some since.
      const current = await recognizeSheet(shown, config, branchFilter);
      setSheet(current);
      return submitImportRows(config, choose(current), { branchId: branchFilter, onlyNew: !withDoubles });
    },
    {
      after(answer) {
        setResult(answer);
        if (answer.successCount > 0) onImported();
      },
    },
  );

  const busy = parse.busy || submit.busy;
  const previewing = sheet && !result;

  function startOver() {
    setSheet(undefined);
    setWithDoubles(false);
  }

  function step() {
    if (result && sheet) return <ImportOutcome {...result} rows={sheet.rows} withDoubles={withDoubles} />;
    if (busy) return <LoadingState label={t(parse.busy ? 'bulk_import.parsing' : 'bulk_import.importing')} />;
    if (sheet) {
      const known = { withDoubles, onWithDoubles: setWithDoubles };
      return <ImportPreview config={config} sheet={sheet} {...known} onStartOver={startOver} />;
    }
    return <ChooseFile config={config} error={fileError} onPick={parse} />;
  }

  return (
    <Dialog open onOpenChange={onClose}>
      {/* While the rows are on their way it stays, or nobody would learn which of them were refused. */}
      <DialogContent style={{ maxWidth: previewing ? '68rem' : '42rem' }} hideClose={submit.busy}>
        <DialogHeader>
          <DialogTitle>{t('bulk_import.title')}</DialogTitle>
          <DialogDescription>{t('bulk_import.description')}</DialogDescription>
        </DialogHeader>
        <DialogBody>{step()}</DialogBody>
        <DialogFooter>
          <Button disabled={busy} onClick={onClose}>
            {t(result ? 'common.close' : 'common.cancel')}
          </Button>
          {previewing && !busy && (
            <Button
              variant="primary"
              icon={Upload}
              disabled={chosen.length === 0}
              onClick={() => submit(sheet)}
            >
              {t('bulk_import.import_btn', { count: chosen.length })}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** The host numbers the rows as it got them; people look for them in their sheet. */
async function submitImportRows(
  { importMethod, impliedBy }: BulkImportConfig,
  rows: ParsedRow[],
  where: { branchId?: string; onlyNew: boolean },
): Promise<ImportResult> {
  const { successCount, failures } = await api.bulkImport[importMethod]({
    rows: rows.map(({ values }) => ({ ...values, ...impliedBy?.(values) })),
    ...where,
  });
  // The host tells a lost database as the fault of one row. The preview stays, to be sent again.
  if (successCount === 0 && failures.some(isLostConnection)) refuse('toasts.network_error');
  return {
    successCount,
    failures: failures.map(failure => ({
      ...failure,
      rowNum: rows[failure.rowNum - 2]?.rowNum ?? failure.rowNum,
    })),
  };
}
