import type { Product } from '../../../db/schema/index.ts';
import type { StockChange } from '../../../host/lib/shop/stock.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Field, FormDialog, Input, NumberInput, Select } from '../../shell/kit/index.ts';
import { isQuantity, productDisplayName } from './products.ts';

const DIRECTIONS = ['in', 'out'] as const;

interface StockAdjustDialogProps {
  product: Product;
  type: 'restock' | 'adjustment';
  onSaved: () => void;
  onClose: () => void;
}

export function StockAdjustDialog({ product, type, onSaved, onClose }: StockAdjustDialogProps) {
  const { t, language } = useLanguage();
  // Whoever counts compares with it, and the list on an open page may be hours old.
  const stored = useOperation(() => api.inventory.getProduct(product.id), [product.id]);
  const current = stored.data?.currentStock;
  const form = useForm({
    initial: {
      qty: 1 as number | null,
      direction: 'in' as (typeof DIRECTIONS)[number],
      reason: '',
    } satisfies Partial<StockChange>,
    rules: ({ qty }) => ({ qty: !isQuantity(qty) && 'inventory.validation.qty_positive' }),
    save: values => {
      const seen = type === 'adjustment' ? current : undefined; // a delivery is added to whatever is there
      return api.inventory.adjustStock({ ...values, productId: product.id, type, seen });
    },
    done: 'inventory.toast.stock_adjusted',
    close: onClose,
    after: onSaved,
  });
  const { qty, direction } = form.values;
  const isKnown = current !== undefined && isQuantity(qty);
  const after = isKnown && current + (direction === 'in' ? qty : -qty);
  const texts = type === 'restock' ? 'inventory.stock_dialog.restock' : 'inventory.stock_dialog.adjust';
  const directions = DIRECTIONS.map(value => ({
    value,
    label: t(`inventory.stock_dialog.direction_${value}`),
  }));

  return (
    <FormDialog
      form={form}
      title={t(`${texts}_title`, { name: productDisplayName(product, language) })}
      description={t(`${texts}_subtitle`)}
      submitLabel={t('inventory.stock_dialog.save')}
      cancelLabel={t('inventory.form.cancel')}
    >
      <div className="well flex flex-wrap justify-between gap-x-6 font-medium">
        <p>{t('inventory.stock_dialog.current_label', { n: current ?? '…' })}</p>
        {after !== false && after >= 0 && <p>{t('inventory.stock_dialog.after_label', { n: after })}</p>}
      </div>
      {type === 'adjustment' && (
        <Field label={t('inventory.stock_dialog.direction')}>
          <Select {...form.bind('direction')} options={directions} />
        </Field>
      )}
      <Field
        label={t('inventory.stock_dialog.qty')}
        hint={t(`inventory.stock_dialog.direction_${form.values.direction}_hint`)}
      >
        <NumberInput {...form.bind('qty')} min={0} decimals={2} />
      </Field>
      <Field label={t('inventory.stock_dialog.reason')}>
        <Input {...form.bind('reason')} placeholder={t('inventory.stock_dialog.reason_placeholder')} />
      </Field>
    </FormDialog>
  );
}
