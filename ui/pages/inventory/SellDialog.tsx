import { localDay, startOfDayUtc, today } from '../../../common/day.ts';
import { priceSale } from '../../../common/money.ts';
import type { MembershipTier, Product } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { SaleInput } from '../../../host/lib/shop/sales.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { type TextKey, useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { formatMoney, isolated } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import {
  DateInput,
  Field,
  FieldRow,
  FormDialog,
  Ltr,
  NumberInput,
  SearchSelect,
  Textarea,
} from '../../shell/kit/index.ts';
import { TierBadge, tierColor, tierName } from '../memberships/index.ts';
import { isQuantity, isSoldOut, productDisplayName, useStockPlace } from './products.ts';

interface SellDialogProps {
  studentId: string;
  studentName: string;
  tier: MembershipTier | undefined;
  onSold: () => void;
  onClose: () => void;
}

/** Fees first, and the present month's before the last one's, which has nearly the same name. */
const byUse = (a: Product, b: Product) =>
  Number(a.trackStock) - Number(b.trackStock) || +b.createdAt - +a.createdAt;

export function SellDialog({ studentId, studentName, tier, onSold, onClose }: SellDialogProps) {
  const { t, language } = useLanguage();
  const { branchFilter: branchId } = useBranch();
  const placeOf = useStockPlace();
  const loaded = useOperation(
    () => Promise.all([api.inventory.listProducts({ branchId }), api.inventory.listForStudent(studentId)]),
    [branchId, studentId],
  );
  const [products, bought] = loaded.data ?? [];
  const form = useForm({
    initial: {
      productId: '',
      qty: 1 as number | null,
      unitPrice: null as number | null,
      notes: '',
      day: '',
    } satisfies Partial<SaleInput> & { day: string },
    rules: ({ productId, qty }) => ({
      productId: !productId && 'inventory.sell.product_placeholder',
      qty: !isQuantity(qty) && 'inventory.validation.qty_positive',
    }),
    save: ({ day, ...sale }) =>
      api.inventory.sell({ ...sale, studentId, soldAt: startOfDayUtc(day), total: offer.total }),
    done: 'inventory.toast.sold',
    codes: {
      NOT_ENOUGH_STOCK: namingProduct('errors.not_enough_stock'),
      STOCK_TAKEN: namingProduct('errors.stock_taken'),
    },
    close: onClose,
    after: onSold,
  });
  const { productId, qty, unitPrice } = form.values;
  const product = products?.find(({ id }) => id === productId);
  const last = bought?.find(sale => sale.productId === productId);
  const listPrice = unitPrice ?? Number(product?.price ?? 0);
  const percent = unitPrice === null ? (tier?.discountProductsPercent ?? 0) : 0;
  // The host calculates the total too, and refuses the sale if the buyer was told another one.
  const offer = priceSale(listPrice, qty ?? 0, percent);

  /** The host doesn't know the screen's language, so its answer has the English name. */
  function namingProduct(key: TextKey) {
    return ({ details }: CallFailure): Message => ({
      key,
      params: { ...(details as object), ...(product && { name: productDisplayName(product, language) }) },
    });
  }

  function optionOf(offered: Product) {
    const price = formatMoney(offered.price, language, t('billing.currency_egp'), 2);
    const disabled = isSoldOut(offered);
    const stock = disabled
      ? t('inventory.sell.out_of_stock')
      : t('inventory.sell.stock_remaining', { n: offered.currentStock });
    const figures = offered.trackStock ? `${price} · ${stock}` : price;
    const label = [productDisplayName(offered, language), placeOf(offered)].filter(Boolean).join(' · ');
    return { value: offered.id, label, figures, disabled, known: { sku: offered.sku } };
  }

  return (
    <FormDialog
      form={form}
      title={t('inventory.sell.title_to_student', { name: studentName })}
      submitLabel={t('inventory.sell.save')}
      cancelLabel={t('inventory.form.cancel')}
      total={{ label: t('inventory.sell.total'), amount: offer.total }}
    >
      {!!tier?.discountProductsPercent && <DiscountBanner tier={tier} />}
      <Field label={t('inventory.sell.product')} hint={last && <LastBought at={last.soldAt} />}>
        <SearchSelect
          {...form.bind('productId')}
          onChange={chosen => form.set({ productId: chosen, unitPrice: null })}
          options={products?.toSorted(byUse).map(optionOf) ?? []}
          pending={loaded.loading && t('common.loading')}
          placeholder={t('inventory.sell.product_placeholder')}
        />
      </Field>
      <FieldRow>
        <Field label={t('inventory.sell.qty')}>
          <NumberInput {...form.bind('qty')} min={0} decimals={2} />
        </Field>
        <Field label={t('inventory.sell.unit_price')} hint={t('inventory.sell.unit_price_hint')}>
          <NumberInput
            {...form.bind('unitPrice')}
            min={0}
            decimals={2}
            unit="egp"
            placeholder={product?.price}
          />
        </Field>
      </FieldRow>
      {Number(offer.discountEgp) > 0 && (
        <dl className="well num grid gap-1 *:flex *:justify-between">
          <div className="muted">
            <dt>{t('inventory.sell.subtotal')}</dt>
            <dd className="line-through">{(listPrice * (qty ?? 0)).toFixed(2)}</dd>
          </div>
          <div className="text-success-ink">
            <dt>{t('inventory.sell.tier_discount_label', { n: percent })}</dt>
            <dd>
              <Ltr>− {offer.discountEgp}</Ltr>
            </dd>
          </div>
        </dl>
      )}
      <Field label={t('inventory.sell.notes')}>
        <Textarea {...form.bind('notes')} rows={2} placeholder={t('inventory.sell.notes_placeholder')} />
      </Field>
      <Field label={t('inventory.sell.sold_at')}>
        <DateInput {...form.bind('day')} />
      </Field>
    </FormDialog>
  );
}

/** Today it can mean that another desk has taken his money. */
function LastBought({ at }: { at: Date }) {
  const { t } = useLanguage();
  if (localDay(at) === today())
    return <span className="text-warning-ink">{t('inventory.sell.bought_today')}</span>;
  return t('inventory.sell.bought_before', { date: isolated(formatInstant(at, 'MMM dd, yyyy')) });
}

function DiscountBanner({ tier }: { tier: MembershipTier }) {
  const { t, language } = useLanguage();
  const color = tierColor(tier);
  return (
    <div
      className="flex items-center gap-3 rounded-lg border p-3"
      style={{ borderColor: `${color}55`, background: `${color}12` }}
    >
      <TierBadge tier={tier} />
      <div>
        <p className="font-semibold">{tierName(tier, language)}</p>
        <p className="text-sm text-ink-2">
          {t('inventory.sell.tier_discount_hint', { n: tier.discountProductsPercent })}
        </p>
      </div>
    </div>
  );
}
