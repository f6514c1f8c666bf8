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

const COLUMNS = { name: 'text', sku: 'text', price: 'number', stock: 200, actions: 'menu' } as const;

export function ProductTable({ products, ...actions }: Actions & { products: Product[] }) {
  const { t } = useLanguage();
  return (
    <Table columns={COLUMNS} headOf={column => column !== 'actions' && t(`inventory.col.${column}`)}>
      <tbody>
        {products.map(product => (
          <ProductRow key={product.id} product={product} {...actions} />
        ))}
      </tbody>
    </Table>
  );
}

function ProductRow({ product, onOpen, onToggleArchived }: Actions & { product: Product }) {
  const { t, language } = useLanguage();
  const open = (kind: ProductDialog['kind']) => () => onOpen({ kind, product });
  const { archived } = product;
  const place = useStockPlace()(product);
  return (
    <tr>
      <td className="name lines py-1">
        <bdi>{productDisplayName(product, language)}</bdi>
        {place && (
          <p className="hint font-normal">
            <bdi>{place}</bdi>
          </p>
        )}
        {product.description && <p className="hint truncate font-normal">{product.description}</p>}
      </td>
      <td>{product.sku && <Ltr>{product.sku}</Ltr>}</td>
      <td className="num end">{product.price}</td>
      <td className="num">
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1 py-1">
          <Stock product={product} />
          {archived && <StatusBadge>{t('inventory.badge.archived')}</StatusBadge>}
        </span>
      </td>
      <td className="tight">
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
      </td>
    </tr>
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
