import { Upload } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { ImportResult } from '../../../host/lib/import/batch.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { isLostConnection } from '../../shell/data/errors.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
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
import { ImportOutcome, type Outcome } from './ImportOutcome.tsx';
import { ImportPreview } from './ImportPreview.tsx';
import { canBeTicked, isDouble, isFaulty, type PreviewRow, withFound } from './recognize.ts';
import { type ParsedRow, readRows } from './rows.ts';
import { type ImportSheet, parseImportFile } from './sheet.ts';

interface BulkImportDialogProps {
  config: BulkImportConfig;
  /** Called if at least one row was imported. */
  onImported: () => void;
  onClose: () => void;
}

export function BulkImportDialog({ config, onImported, onClose }: BulkImportDialogProps) {
  const { columns: fields, importMethod: method } = config;
  const { t, language } = useLanguage();
  const { branches, activeBranchId, defaultBranchId } = useBranch();
  const [branch, setBranch] = useState<string>();
  const branchId = branch ?? activeBranchId ?? (branches.length > 1 ? null : defaultBranchId);
  const [fileError, setFileError] = useState<string>();
  const [sheet, setSheet] = useState<ImportSheet>();
  /** The rows that the user ticked or unticked, by `rowNum`. */
  const [ticks, setTicks] = useState<Record<number, boolean>>({});
  const [outcome, setOutcome] = useState<Outcome>();

  const read = useMemo(() => (sheet ? readRows(sheet, fields, language) : []), [sheet, fields, language]);
  const found = useOperation(() => {
    const rows = read.filter(row => !isFaulty(row)).map(({ values }) => values);
    return rows.length ? api.bulkImport.recognize({ method, rows, branchId }) : undefined;
  }, [read, method, branchId]);
  const rows = useMemo(() => withFound(read, found.data?.rows), [read, found.data]);
  /** At first, all rows but those that may exist already or are hidden. */
  const isTicked = (row: PreviewRow) =>
    canBeTicked(row) && (ticks[row.rowNum] ?? !(isDouble(row) || row.isHidden));
  const chosen = rows.filter(isTicked);
  const hasBranch = ['students', 'groups'].includes(method) && branches.length > 1;

  const parse = useAction(
    async (file: File) => {
      setFileError(undefined);
      setSheet(await parseImportFile(file, config, language));
    },
    { failed: 'bulk_import.err_parse', tell: setFileError },
  );
  const submit = useAction(
    async () => {
      const leftOut = rows.filter(row => isDouble(row) && !isTicked(row));
      return {
        ...(await submitImportRows(method, chosen, branchId)),
        leftOut,
        faulty: rows.filter(isFaulty),
      };
    },
    {
      after(answer) {
        setOutcome(answer);
        if (answer.successCount > 0) onImported();
      },
    },
  );

  const busy = parse.busy || submit.busy;
  const previewing = sheet && !outcome;

  function startOver() {
    setSheet(undefined);
    setTicks({});
  }

  function step() {
    if (outcome) return <ImportOutcome {...outcome} />;
    if (busy) return <LoadingState label={t(parse.busy ? 'bulk_import.parsing' : 'bulk_import.importing')} />;
    if (!sheet) return <ChooseFile config={config} error={fileError} onPick={parse} />;
    return (
      <ImportPreview
        fields={fields}
        sheet={sheet}
        onChoose={chosen => setSheet({ ...sheet, chosen })}
        rows={rows}
        unknownLevels={found.data?.unknownLevels}
        isTicked={isTicked}
        onTick={(row, on) => setTicks(before => ({ ...before, [row.rowNum]: on }))}
        branch={hasBranch ? { value: branchId ?? '', onChange: setBranch } : undefined}
        onStartOver={startOver}
      />
    );
  }

  return (
    <Dialog open onOpenChange={onClose}>
      {/* Can't be closed during the import: nobody would learn which rows were refused. */}
      <DialogContent style={{ maxWidth: previewing ? '80rem' : '42rem' }} hideClose={submit.busy}>
        <DialogHeader>
          <DialogTitle>{t('bulk_import.title')}</DialogTitle>
          <DialogDescription>{t('bulk_import.description')}</DialogDescription>
        </DialogHeader>
        <DialogBody>{step()}</DialogBody>
        <DialogFooter>
          <Button disabled={busy} onClick={onClose}>
            {t(outcome ? 'common.close' : 'common.cancel')}
          </Button>
          {previewing && !busy && (
            <Button
              variant="primary"
              icon={Upload}
              busy={found.loading}
              disabled={!found.data || chosen.length === 0 || (hasBranch && !branchId)}
              onClick={() => submit()}
            >
              {t('bulk_import.import_btn', { count: chosen.length })}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

async function submitImportRows(
  method: BulkImportConfig['importMethod'],
  rows: ParsedRow[],
  branchId: string | null,
): Promise<ImportResult> {
  const { successCount, failures } = await api.bulkImport[method]({
    rows: rows.map(({ values }) => values),
    branchId,
  });
  // The host reports a lost connection as the error of a row. The preview stays open for another try.
  const loss = failures.find(isLostConnection);
  if (successCount === 0 && loss) throw loss;
  // The host numbers the rows that it got, from 2 on. People need the numbers in their sheet.
  const numberOf = (place: number) => rows[place - 2]?.rowNum ?? place;
  return {
    successCount,
    failures: failures.map(failure => ({ ...failure, rowNum: numberOf(failure.rowNum) })),
  };
}
