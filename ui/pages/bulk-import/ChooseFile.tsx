import { Download, FileSpreadsheet } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAction } from '../../shell/data/operations.ts';
import { Banner, Button, DropZone, IconTile, Ltr } from '../../shell/kit/index.ts';
import { type BulkImportConfig, columnLabel } from './configs.ts';
import { downloadImportTemplate } from './template.ts';

const EXTENSIONS = ['.csv', '.xlsx', '.xls'];

interface ChooseFileProps {
  config: BulkImportConfig;
  /** Why the last file couldn't be read. */
  error?: string;
  onPick: (file: File) => void;
}

export function ChooseFile({ config, error, onPick }: ChooseFileProps) {
  const { t, language, isRTL } = useLanguage();
  const download = useAction(() => downloadImportTemplate(config, language));
  return (
    <>
      <DropZone
        accept={EXTENSIONS.join(',')}
        onPick={onPick}
        label={t('bulk_import.drop_file')}
        hint={<Ltr>{EXTENSIONS.join(' · ')}</Ltr>}
      />
      {error && <Banner tone="danger">{error}</Banner>}

      <div className="flex flex-wrap items-center gap-3 rounded-lg bg-surface-2 p-3">
        <IconTile icon={FileSpreadsheet} tone="mint" />
        <div className="min-w-48 flex-1">
          <p className="font-medium">{t('bulk_import.template_title')}</p>
          <p className="text-sm text-ink-2">{t('bulk_import.template_help')}</p>
        </div>
        <Button icon={Download} busy={download.busy} onClick={() => download()}>
          {t('bulk_import.download_template')}
        </Button>
      </div>

      <div className="grid gap-2">
        <p className="label">{t('bulk_import.columns_label')}</p>
        <ul className="flex flex-wrap gap-2">
          {config.columns.map(column => (
            <li key={column.key} className="badge tone-neutral" title={isRTL ? column.hintAr : column.hint}>
              {columnLabel(column, language)}
              <span className="code font-normal">{column.key}</span>
              {column.required && <span className="text-danger-ink">*</span>}
            </li>
          ))}
        </ul>
        <p className="hint">{t('bulk_import.columns_hint')}</p>
      </div>
    </>
  );
}
