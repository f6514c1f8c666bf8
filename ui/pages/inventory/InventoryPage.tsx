import { Package, Plus } from 'lucide-react';
import { useState } from 'react';
import type { Product } from '../../../db/schema/index.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  FilterPills,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { ProductFormDialog } from './ProductFormDialog.tsx';
import { type ProductDialog, ProductTable } from './ProductTable.tsx';
import { StockAdjustDialog } from './StockAdjustDialog.tsx';
import { StockHistoryDialog } from './StockHistoryDialog.tsx';

const FILTERS = ['active', 'low_stock', 'archived'] as const;

export default function InventoryPage() {
  const { t } = useLanguage();
  const { branchFilter: branchId } = useBranch();
  const [filter, setFilter] = useState<(typeof FILTERS)[number]>('active');
  const [dialog, setDialog] = useState<ProductDialog>();
  const [includeArchived, lowStockOnly] = [filter === 'archived', filter === 'low_stock'];

  const products = useOperation(
    () => api.inventory.listProducts({ includeArchived, lowStockOnly, branchId }),
    [includeArchived, lowStockOnly, branchId],
  );
  const list = useList(products.data, {
    searchIn: ({ name, nameAr, sku }) => [name, nameAr, sku],
    filter: product => product.archived === includeArchived,
    pageSize: 15,
  });
  const toggleArchived = useAction(
    ({ id, archived }: Product) =>
      archived ? api.inventory.unarchiveProduct(id) : api.inventory.archiveProduct(id),
    {
      done: (_, { archived }) => (archived ? 'inventory.toast.unarchived' : 'inventory.toast.archived'),
      after: products.reload,
    },
  );

  const onClose = () => setDialog(undefined);
  const newProduct = (
    <Button variant="primary" icon={Plus} onClick={() => setDialog({ kind: 'form' })}>
      {t('inventory.new_product')}
    </Button>
  );
  return (
    <>
      <PageHeader
        icon={PAGES.inventory.icon}
        tone={PAGES.inventory.accent}
        title={t('inventory.title')}
        subtitle={t('inventory.subtitle')}
        actions={newProduct}
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('inventory.search_placeholder')} />
        <FilterPills
          options={FILTERS}
          value={filter}
          onChange={setFilter}
          labelOf={name => t(`inventory.tab.${name}`)}
        />
      </Filters>
      {!products.data && <Pending operation={products} />}
      {products.data && list.found.length === 0 && (
        <Card>
          <EmptyList
            list={list}
            icon={Package}
            title={t(lowStockOnly ? 'inventory.empty.low_stock_title' : 'inventory.empty.title')}
            description={t(lowStockOnly ? 'inventory.empty.low_stock_body' : 'inventory.empty.body')}
            action={filter === 'active' && newProduct}
          />
        </Card>
      )}
      {list.found.length > 0 && (
        <ProductTable products={list.paged} onOpen={setDialog} onToggleArchived={toggleArchived} />
      )}
      <Pagination {...list.pager} />

      {dialog?.kind === 'form' && (
        <ProductFormDialog product={dialog.product} onSaved={products.reload} onClose={onClose} />
      )}
      {(dialog?.kind === 'restock' || dialog?.kind === 'adjustment') && (
        <StockAdjustDialog
          product={dialog.product}
          type={dialog.kind}
          onSaved={products.reload}
          onClose={onClose}
        />
      )}
      {dialog?.kind === 'history' && <StockHistoryDialog product={dialog.product} onClose={onClose} />}
    </>
  );
}
