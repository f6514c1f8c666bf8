/*
 * Fills the sample's shop: it inserts products, draws sales for them and works the stock movements
 * back from those sales. The order matters, since sales need the ids of stored products and
 * movements refer to the ids of stored sales. Promotion comes last, so the discounts on the sales
 * follow from the memberships that existed before it.
 */
import { addDays } from '../../common/day.ts';
import { priceSale } from '../../common/money.ts';
import { schema } from '../../db/client.ts';
import type { Product, ProductSale } from '../../db/schema/index.ts';
import { checkAndApplyAutoPromotion } from '../../host/lib/memberships/promotion.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';

/** If `stock` is missing, the product's stock isn't tracked. */
const PRODUCTS: [name: string | null, nameAr: string, sku: string | null, price: number, stock?: number][] = [
  ['Physics notes, term 1', 'مذكرة الفيزياء، الترم الأول', 'PHY-T1', 120, 46],
  ['Chemistry notes, term 1', 'مذكرة الكيمياء، الترم الأول', 'CHM-T1', 110, 31],
  ['Maths question bank', 'بنك أسئلة الرياضيات', 'MTH-QB', 185, 4],
  ['English workbook', 'كتاب تدريبات الإنجليزي', 'ENG-WB', 95, 58],
  ['Biology atlas', 'أطلس الأحياء', 'BIO-AT', 240, 0],
  ['Final revision pack', 'ملزمة المراجعة النهائية', 'REV-01', 150, 72],
  ['Notebook, 100 sheets', 'كشكول 100 ورقة', 'NB-100', 45.5, 140],
  ['Geometry set', 'طقم أدوات هندسية', 'GEO-01', 62.5, 9],
  [null, 'مذكرة النحو والبلاغة', null, 85, 27],
  ['Replacement card', 'كارنيه بدل فاقد', null, 25],
  ['Mock exam fee', 'رسوم امتحان تجريبي', null, 50],
];

/** A year of sales, with the discounts of that time, and stock movements that add up to the current stock. */
export async function addShop(sample: Sample) {
  const { add, today } = sample;
  // One day before the earliest day a sale can have, so every opening stock entry precedes the
  // sales.
  const opened = instantOn(addDays(today, -366));
  // A product without stock gets no cost and an alert level of 0. A tracked one costs 60% of its
  // price: 62.5 becomes "37.50".
  const products = await add(
    schema.products,
    PRODUCTS.map(([name, nameAr, sku, price, stock]) => ({
      name,
      nameAr,
      sku,
      price: String(price),
      cost: stock === undefined ? null : (price * 0.6).toFixed(2),
      trackStock: stock !== undefined,
      currentStock: stock,
      minStockAlert: stock === undefined ? 0 : 10,
      createdAt: opened,
    })),
  );
  // Added apart from the others and not kept in `products`, so no sale is drawn for it.
  await add(schema.products, [
    { name: 'Summer course pack', nameAr: 'ملزمة كورس الصيف', price: '70', archived: true },
  ]);

  const sales = await add(schema.productSales, drawSales(sample, products));
  // Untracked products can be sold too, but get no movements.
  const ledgers = products.filter(product => product.trackStock).map(product => ledgerOf(product, sales));
  await add(schema.productStockMovements, ledgers.flat());
  await promoteBuyers(sample, sales);
}

function drawSales({ rows, random, sizes, today, staff }: Sample, products: Product[]) {
  const tiers = new Map(rows(schema.membershipTiers).map(tier => [tier.id, tier]));
  // A student with several rows keeps only the last one here.
  const memberships = new Map(rows(schema.studentMemberships).map(row => [row.studentId, row]));

  function tierOf(studentId: string | undefined, at: Date) {
    const held = memberships.get(studentId ?? '');
    // Both ends count as held. Without an expiry date, `at` is compared with itself, so the
    // membership doesn't end.
    return held && held.startsAt <= at && at <= (held.expiresAt ?? at) ? tiers.get(held.tierId) : undefined;
  }

  return Array.from({ length: sizes.sales }, (_, index) => {
    // The first three sales are today's. About 30% of the rest fall in the last 45 days, which
    // makes recent weeks busier than the year before.
    const day = index < 3 ? today : random.day(addDays(today, random.chance(0.3) ? -45 : -365), today);
    const soldAt = instantOn(day, `${random.int(13, 20)}:${random.int(10, 59)}`);
    const student = random.pick(rows(schema.students));
    // A student who registered after the sale can't be its buyer, so the sale stays without one.
    const studentId = student.createdAt <= soldAt ? student.id : undefined;
    const product = random.pick(products);
    const qty = random.chance(0.85) ? 1 : 2;
    const tier = tierOf(studentId, soldAt);
    const amounts = priceSale(product.price, qty, tier?.discountProductsPercent);
    // The tier is recorded only if `priceSale` gave an original price, not merely because the
    // buyer had a tier.
    return {
      ...amounts,
      productId: product.id,
      studentId,
      qty,
      membershipTierId: amounts.originalUnitPrice && tier?.id,
      soldAt,
      soldBy: random.pick(staff).id,
      createdAt: soldAt,
    };
  });
}

function ledgerOf(product: Product, sales: ProductSale[]): NewRow<typeof schema.productStockMovements>[] {
  const { id: productId, createdAt, currentStock } = product;
  const sold = sales
    .filter(sale => sale.productId === productId)
    .map(({ id, qty, soldAt, soldBy }) => ({
      productId,
      type: 'sale' as const,
      qty: -qty,
      referenceId: id,
      createdBy: soldBy,
      createdAt: soldAt,
    }));
  // Sold quantities are negative, so subtracting them adds them back. With 4 in stock now and
  // sales of 1 and 2, the opening stock is 7, and 7 - 1 - 2 gives 4 again.
  const opening = sold.reduce((stock, { qty }) => stock - qty, currentStock);
  return [{ productId, type: 'initial', qty: opening, reason: 'Opening stock', createdAt }, ...sold];
}

async function promoteBuyers({ db, tenantId, rows }: Sample, sales: ProductSale[]) {
  // The lowest spend that any tier asks for. If no tier sets one, this is Infinity and nobody is
  // checked.
  const threshold = Math.min(...rows(schema.membershipTiers).map(tier => tier.autoMinSpendEgp ?? Infinity));
  for (const [studentId, bought] of Map.groupBy(sales, sale => sale.studentId)) {
    const spend = bought.reduce((sum, { total }) => sum + Number(total), 0);
    // Sales without a student form a group of their own under `undefined`, which is skipped here.
    if (studentId && spend >= threshold)
      await checkAndApplyAutoPromotion(db, { tenantId, studentId, actor: null });
  }
}
