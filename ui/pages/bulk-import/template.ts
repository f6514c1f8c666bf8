import { type Language, translate } from '../../../common/texts.ts';
import { type BulkImportConfig, columnLabel } from './configs.ts';

/** A workbook with the headings and a sample row. A second sheet has the allowed values. */
export async function downloadImportTemplate(config: BulkImportConfig, language: Language) {
  const { columns, templateName } = config;
  const arabic = language === 'ar';
  const sample = arabic ? config.sampleRowAr : config.sampleRow;
  const sheets = {
    [arabic ? config.entityNameAr : config.entityName]: [
      columns.map(column => columnLabel(column, language)),
      columns.map(({ key }) => sample[key] ?? ''),
    ],
  };

  const limited = columns.filter(column => column.options);
  if (limited.length > 0) {
    const length = Math.max(...limited.map(({ options = [] }) => options.length));
    sheets[translate(language, 'bulk_import.allowed_values')] = [
      limited.map(column => columnLabel(column, language)),
      ...Array.from({ length }, (_, n) => limited.map(({ options = [] }) => options[n] ?? '')),
    ];
  }

  const { saveWorkbook } = await import('./workbook.ts');
  saveWorkbook(`${templateName}-template.xlsx`, sheets, arabic);
}
