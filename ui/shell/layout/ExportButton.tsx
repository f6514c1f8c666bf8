import { Download } from 'lucide-react';
import type { TextKey } from '../../../common/texts.ts';
import { useAction } from '../data/operations.ts';
import { downloadCsv } from '../display/csv.ts';
import type { CsvRows } from '../display/csv-text.ts';
import { Button, type ButtonProps } from '../kit/index.ts';

interface ExportButtonProps extends Pick<ButtonProps, 'size' | 'disabled' | 'children'> {
  fileName: string;
  /** The column titles first. */
  rows: () => CsvRows | undefined | Promise<CsvRows | undefined>;
  done?: TextKey;
}

/** Downloads the rows as a file for spreadsheets. */
export function ExportButton({ fileName, rows, done, ...rest }: ExportButtonProps) {
  const download = useAction(
    async () => {
      const sheet = await rows();
      return sheet ? downloadCsv(fileName, sheet) : false;
    },
    { done },
  );
  return <Button {...rest} icon={Download} busy={download.busy} onClick={download} />;
}
