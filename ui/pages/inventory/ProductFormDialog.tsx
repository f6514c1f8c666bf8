import type { Product } from '../../../db/schema/index.ts';
import type { ProductInput } from '../../../host/lib/shop/products.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { optionOf } from '../../shell/data/options.ts';
import {
  Field,
  FieldRow,
  FormDialog,
  Input,
  NumberInput,
  SearchSelect,
  SwitchRow,
  Textarea,
} from '../../shell/kit/index.ts';
import { useRename } from './useRename.ts';

interface ProductFormDialogProps {
  /** Missing for a new product. */
  product?: Product;
  onSaved: () => void;
  onClose: () => void;
}

const valuesOf = (product: Partial<Product>) =>
  ({
    name: product.name ?? '',
    nameAr: product.nameAr ?? '',
    sku: product.sku ?? '',
    description: product.description ?? '',
    price: Number(product.price ?? 0) as number | null,
    cost: product.cost ? Number(product.cost) : null,
    currentStock: 0 as number | null,
    minStockAlert: (product.minStockAlert ?? 0) as number | null,
    trackStock: product.trackStock ?? true,
    branchId: product.branchId ?? '',
  }) satisfies ProductInput;

export function ProductFormDialog({ product, onSaved, onClose }: ProductFormDialogProps) {
  const { t } = useLanguage();
  const { branches, branchFilter } = useBranch();
  const mayRename = useRename();
  const form = useForm({
    initial: valuesOf(product ?? { branchId: branchFilter }),
    stored: product && (async () => valuesOf((await api.inventory.getProduct(product.id)) ?? product)),
    rules: ({ name, nameAr, price }) => ({
      name: !name.trim() && !nameAr.trim() && 'inventory.validation.name_required',
      price: Number(price) < 0 && 'inventory.validation.price_invalid',
    }),
    together: [['name', 'nameAr']], // one of them is required
    async save(record, { currentStock, ...changes }): Promise<Product | false> {
      if (!product) return api.inventory.createProduct(record);
      return (
        (await mayRename(product.id, form.base, record)) && api.inventory.updateProduct(product.id, changes)
      );
    },
    done: product ? 'inventory.toast.saved' : 'inventory.toast.created',
    close: onClose,
    after: onSaved,
  });
  const places = [
    { value: '', label: t('inventory.form.branch_shared') },
    ...branches.filter(({ id, isArchived }) => !isArchived || id === form.base.branchId).map(optionOf),
  ];

  /** Barcode scanners press Enter, which would save the product without its price. */
  const enterKeyHint = product ? undefined : 'next';

  return (
    <FormDialog
      form={form}
      size="lg"
      title={t(product ? 'inventory.form.edit_title' : 'inventory.form.create_title')}
      submitLabel={t('inventory.form.save')}
      cancelLabel={t('inventory.form.cancel')}
    >
      <FieldRow>
        <Field label={t('inventory.form.name')} hint={t('inventory.form.name_either_hint')}>
          <Input
            {...form.bind('name')}
            enterKeyHint={enterKeyHint}
            dir="ltr"
            placeholder={t('inventory.form.name_placeholder')}
            autoFocus
          />
        </Field>
        <Field label={t('inventory.form.name_ar')}>
          <Input {...form.bind('nameAr')} enterKeyHint={enterKeyHint} dir="rtl" />
        </Field>
      </FieldRow>
      <Field label={t('inventory.form.sku')} hint={t('inventory.form.sku_hint')}>
        <Input
          {...form.bind('sku')}
          enterKeyHint={enterKeyHint}
          code
          placeholder={t('inventory.form.sku_placeholder')}
        />
      </Field>
      <FieldRow>
        <Field label={t('inventory.form.price')}>
          <NumberInput {...form.bind('price')} decimals={2} unit="egp" />
        </Field>
        <Field label={t('inventory.form.cost')} hint={t('inventory.form.cost_hint')}>
          <NumberInput {...form.bind('cost')} min={0} decimals={2} unit="egp" />
        </Field>
      </FieldRow>
      <Field label={t('inventory.form.description')}>
        <Textarea {...form.bind('description')} rows={2} />
      </Field>
      <Field label={t('inventory.form.branch_label')} hint={t('inventory.form.branch_hint')}>
        <SearchSelect {...form.bind('branchId')} options={places} />
      </Field>
      <SwitchRow
        {...form.bindChecked('trackStock')}
        label={t('inventory.form.track_stock')}
        hint={`${t('inventory.form.track_stock_hint')} ${t('inventory.form.fees_hint')}`}
      />
      {form.values.trackStock && (
        <FieldRow>
          {!product && (
            <Field label={t('inventory.form.current_stock')} hint={t('inventory.form.current_stock_hint')}>
              <NumberInput {...form.bind('currentStock')} min={0} empty={0} />
            </Field>
          )}
          <Field label={t('inventory.form.min_stock_alert')} hint={t('inventory.form.min_stock_alert_hint')}>
            <NumberInput {...form.bind('minStockAlert')} min={0} empty={0} />
          </Field>
        </FieldRow>
      )}
    </FormDialog>
  );
}
