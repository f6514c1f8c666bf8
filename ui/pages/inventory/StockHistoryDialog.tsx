import type { Product } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { formatSystemDateTime } from '../../shell/display/instants.ts';
import {
  cx,
  Dialog,
  DialogBody,
  DialogContent,
  DialogHeader,
  DialogTitle,
  LoadingState,
  Pagination,
  Table,
} from '../../shell/kit/index.ts';
import { productDisplayName } from './products.ts';

const COLUMNS = {
  'col.date': { kind: 'time', width: 200 },
  'col.actions': 'text',
  'stock_dialog.qty': 'number',
} as const;

export function StockHistoryDialog({ product, onClose }: { product: Product; onClose: () => void }) {
  const { t, language } = useLanguage();
  const { data } = useOperation(() => api.inventory.listMovements(product.id), [product.id], {
    onFailed: onClose,
  });
  const list = useList(data, { pageSize: 50 });

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>
            {t('inventory.movements_dialog.title', { name: productDisplayName(product, language) })}
          </DialogTitle>
        </DialogHeader>
        <DialogBody className="*:shrink-0">
          {!data && <LoadingState />}
          {data?.length === 0 && (
            <p className="muted py-8 text-center">{t('inventory.movements_dialog.empty')}</p>
          )}
          {list.paged.length > 0 && (
            <Table
              bare
              columns={COLUMNS}
              headOf={column => t(`inventory.${column}`)}
              rows={list.paged}
              cellsOf={({ createdAt, type, reason, qty }) => ({
                'col.date': formatSystemDateTime(createdAt),
                'col.actions': (
                  <>
                    {t(`inventory.movements_dialog.type.${type}`)}
                    {reason && (
                      <p className="hint whitespace-normal break-words">
                        <bdi>{reason}</bdi>
                      </p>
                    )}
                  </>
                ),
                'stock_dialog.qty': (
                  <bdi
                    dir="ltr"
                    className={cx('font-medium', qty > 0 ? 'text-success-ink' : 'text-danger-ink')}
                  >
                    {qty > 0 ? `+${qty}` : qty}
                  </bdi>
                ),
              })}
            />
          )}
          <Pagination {...list.pager} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  );
}
