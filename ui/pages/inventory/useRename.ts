import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { isolated } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { productDisplayName } from './products.ts';

type Names = Record<'name' | 'nameAr', string>;

/**
 * Asks before a name disappears under which the product was sold: sales show today's name, so whoever renames November's
 * fee to sell December's makes November read December.
 */
export function useRename() {
  const { t, language } = useLanguage();
  const confirm = useConfirm();
  return async (id: string, from: Names, to: Names) => {
    const kept = [to.name.trim(), to.nameAr.trim()];
    const fields = language === 'ar' ? (['nameAr', 'name'] as const) : (['name', 'nameAr'] as const);
    const field = fields.find(field => from[field] && !kept.includes(from[field]));
    const n = field ? await api.inventory.countSales(id) : 0;
    if (!field || n === 0) return true;
    return confirm({
      title: t('inventory.rename.title'),
      body: t('inventory.rename.body', {
        n,
        from: isolated(from[field]),
        to: isolated(to[field].trim() || productDisplayName(to, language)),
      }),
      confirmText: t('inventory.form.save'),
      cancelText: t('common.back'),
      careful: true,
    });
  };
}
