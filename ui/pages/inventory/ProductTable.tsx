import {
  Archive,
  ArchiveRestore,
  History,
  PackagePlus,
  Pencil,
  SlidersHorizontal,
  TriangleAlert,
} from 'lucide-react';
import type { Product } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Ltr, Menu, MenuItem, StatusBadge, Table } from '../../shell/kit/index.ts';
import { isLowStock, isSoldOut, productDisplayName, useStockPlace } from './products.ts';

export type ProductDialog =
  { kind: 'form'; product?: Product } | { kind: 'restock' | 'adjustment' | 'history'; product: Product };

interface Actions {
  onOpen: (dialog: ProductDialog) => void;
  onToggleArchived: (product: Product) => void;
}

const COLUMNS = {
  name: 'name',
  sku: 'text',
  price: 'money',
  stock: { kind: 'text', width: 200, className: 'num' },
  actions: 'menu',
} as const;

export function ProductTable({ products, ...actions }: Actions & { products: Product[] }) {
  const { t } = useLanguage();
  return (
    <Table
      columns={COLUMNS}
      headOf={column => column !== 'actions' && t(`inventory.col.${column}`)}
      rows={products}
      cellsOf={product => ({
        name: <ProductName product={product} />,
        sku: <Ltr>{product.sku}</Ltr>,
        price: product.price,
        stock: (
          <span className="flex flex-wrap items-center gap-x-2 gap-y-1 py-1">
            <Stock product={product} />
            {product.archived && <StatusBadge>{t('inventory.badge.archived')}</StatusBadge>}
          </span>
        ),
        actions: <ProductMenu product={product} {...actions} />,
      })}
    />
  );
}

function ProductName({ product }: { product: Product }) {
  const { language } = useLanguage();
  const place = useStockPlace()(product);
  return (
    <>
      <bdi>{productDisplayName(product, language)}</bdi>
      {place && (
        <p className="hint font-normal">
          <bdi>{place}</bdi>
        </p>
      )}
      {product.description && (
        <p className="hint truncate font-normal" dir="auto">
          {product.description}
        </p>
      )}
    </>
  );
}

function ProductMenu({ product, onOpen, onToggleArchived }: Actions & { product: Product }) {
  const { t } = useLanguage();
  const open = (kind: ProductDialog['kind']) => () => onOpen({ kind, product });
  const { archived } = product;
  return (
    <Menu>
      <MenuItem icon={Pencil} onSelect={open('form')}>
        {t('inventory.actions.edit')}
      </MenuItem>
      {product.trackStock && !archived && (
        <>
          <MenuItem icon={PackagePlus} onSelect={open('restock')}>
            {t('inventory.actions.restock')}
          </MenuItem>
          <MenuItem icon={SlidersHorizontal} onSelect={open('adjustment')}>
            {t('inventory.actions.adjust')}
          </MenuItem>
        </>
      )}
      <MenuItem icon={History} onSelect={open('history')}>
        {t('inventory.actions.view_movements')}
      </MenuItem>
      <MenuItem icon={archived ? ArchiveRestore : Archive} onSelect={() => onToggleArchived(product)}>
        {t(archived ? 'inventory.actions.unarchive' : 'inventory.actions.archive')}
      </MenuItem>
    </Menu>
  );
}

function Stock({ product }: { product: Product }) {
  const { t } = useLanguage();
  if (!product.trackStock) return <StatusBadge>{t('inventory.badge.no_track')}</StatusBadge>;
  if (isSoldOut(product)) {
    return (
      <StatusBadge variant="destructive" icon={TriangleAlert}>
        {t('inventory.badge.out_of_stock')}
      </StatusBadge>
    );
  }
  if (!isLowStock(product)) return product.currentStock;
  return (
    <StatusBadge variant="warning" icon={TriangleAlert}>
      {product.currentStock} · {t('inventory.badge.low_stock')}
    </StatusBadge>
  );
}
