import { api } from '../../shell/data/api.ts';
import type { BulkImportConfig } from './configs.ts';
import type { ParsedSheet } from './parse.ts';
import type { ParsedRow } from './rows.ts';

export interface PreviewRow extends ParsedRow {
  isKnown?: boolean;
  /** Hidden with the centre's other wording. */
  isParked?: boolean;
  /** The number of an earlier row that says the same. */
  repeats?: number;
}

export interface Preview extends ParsedSheet {
  rows: PreviewRow[];
  /** Named in the sheet, but unknown to the centre. */
  unknownLevels: string[];
}

export const isFaulty = (row: ParsedRow) => row.errors.length > 0;

/** It would be there twice. */
export const isDouble = (row: PreviewRow) => row.isKnown || row.repeats !== undefined;

/** Marks the rows that the centre has already, and writes the names in the others as it does. */
export async function recognizeSheet(
  sheet: ParsedSheet,
  { importMethod: method }: BulkImportConfig,
  branchId?: string,
): Promise<Preview> {
  const sound = sheet.rows.filter(row => !isFaulty(row));
  if (sound.length === 0) return { ...sheet, unknownLevels: [] };
  const rows = sound.map(row => row.values);
  const answer = await api.bulkImport.recognize({ method, rows, branchId });
  const recognized = new Map(
    sound.map((row, i) => {
      const { repeats, ...found } = answer.rows[i] ?? {};
      return [row, { ...found, repeats: sound[repeats ?? -1]?.rowNum }];
    }),
  );
  return {
    ...sheet,
    rows: sheet.rows.map(row => ({ ...row, ...recognized.get(row) })),
    unknownLevels: answer.unknownLevels,
  };
}
