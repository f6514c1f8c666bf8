import type { Product } from '../../../db/schema/index.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import type { Language } from '../../shell/contexts/language.tsx';
import { inLanguage } from '../../shell/display/bilingual.ts';

export const productDisplayName = ({ name, nameAr }: Pick<Product, 'name' | 'nameAr'>, language: Language) =>
  inLanguage(language, name, nameAr) || '—';

export const isLowStock = ({ trackStock, minStockAlert, currentStock }: Product) =>
  trackStock && minStockAlert > 0 && currentStock <= minStockAlert;

export const isSoldOut = ({ trackStock, currentStock }: Product) => trackStock && currentStock <= 0;

/** Fields for quantities accept decimals, so that 1.5 is refused and not rounded. */
export const isQuantity = (qty: number | null): qty is number =>
  qty !== null && Number.isInteger(qty) && qty > 0;

/** Names a product's branch if the products of several branches are shown together. */
export function useStockPlace() {
  const { branches, branchFilter } = useBranch();
  return ({ branchId }: Product) =>
    !branchFilter && branches.length > 1 ? branches.find(({ id }) => id === branchId)?.name : undefined;
}
