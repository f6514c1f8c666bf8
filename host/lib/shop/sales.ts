import { and, eq } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { priceSale } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Product, ProductSale } from '../../../db/schema/index.ts';
import { requirePermission } from '../identity/permissions.ts';
import type { SessionContext } from '../identity/session.ts';
import { requireTenant } from '../identity/tenant.ts';
import { optionalText } from '../input.ts';
import { readActiveMembership, unlessOverdue } from '../memberships/active.ts';
import { checkAndApplyAutoPromotion } from '../memberships/promotion.ts';
import { codedError, type RefusalCode, refused } from '../reasons.ts';
import { assertOwnReferences, ofTenant, ownedRows } from '../rows.ts';
import { together } from '../together.ts';
import { type Amount, isAbsent, toNumeric, toQuantity } from './amounts.ts';
import { ownProducts } from './products.ts';
import { changeStock, moveStock, noteMovement } from './stock.ts';

const { productSales, students } = schema;
const ownSales = ownedRows(productSales, 'Sale');

export interface SaleInput {
  productId: string;
  /** Missing for a walk-in buyer. */
  studentId?: string | null;
  qty: Amount;
  /** A price set by staff. No discount is taken off it. */
  unitPrice?: Amount;
  /** The total on the screen: refused if the price or discount has changed since. */
  total?: Amount;
  notes?: string | null;
  soldAt?: Date | string | null;
}

export async function sell(db: Database, ctx: SessionContext, input: SaleInput) {
  const studentId = input.studentId || null;
  const [, { product, qty, tenantId }, , held] = await together(
    () => requirePermission(ctx, 'inventory.sell'),
    () => readWanted(db, ctx, input),
    () => assertOwnReferences(db, ctx, { Student: [students, studentId] }),
    () => (studentId ? readActiveMembership(db, requireTenant(ctx), studentId) : undefined),
  );

  const typedPrice = isAbsent(input.unitPrice) ? null : toNumeric(input.unitPrice);
  const tier = typedPrice ? undefined : (await unlessOverdue(db, held))?.tier;
  const amounts = priceSale(typedPrice ?? product.price, qty, tier?.discountProductsPercent);
  if (!isAbsent(input.total) && toNumeric(input.total) !== amounts.total) {
    const message = `The total is ${amounts.total} by now, not ${input.total}`;
    throw codedError('TOTAL_CHANGED', message, { total: amounts.total });
  }
  if (product.trackStock && product.currentStock < qty) {
    throw notEnough('NOT_ENOUGH_STOCK', product, `have ${product.currentStock}, need ${qty}`, qty);
  }

  const sale = await db.transaction(transaction =>
    recordSale(transaction, ctx, product, {
      ...amounts,
      tenantId,
      productId: product.id,
      studentId,
      qty,
      membershipTierId: amounts.originalUnitPrice && tier?.id,
      notes: optionalText(input.notes),
      soldAt: input.soldAt ? new Date(input.soldAt) : now(),
      soldBy: ctx.user.id,
    }),
  );
  if (studentId) {
    await checkAndApplyAutoPromotion(db, { tenantId, studentId, actor: ctx.user.id }).catch(error =>
      console.warn('[inventory:sell] auto-promotion check failed:', error),
    );
  }
  return sale;
}

async function readWanted(db: Database, ctx: SessionContext, { productId, qty }: SaleInput) {
  const tenantId = requireTenant(ctx);
  if (!productId) throw refused('product_missing', 'Product is required');
  const wanted = { tenantId, qty: toQuantity(qty) };
  const product = await ownProducts.find(db, ctx, productId);
  if (product.archived) throw codedError('PRODUCT_ARCHIVED', 'Cannot sell an archived product');
  return { ...wanted, product };
}

async function recordSale(
  transaction: Database,
  ctx: SessionContext,
  product: Product,
  values: typeof productSales.$inferInsert,
) {
  const taken = { productId: product.id, qty: -values.qty };
  const [[row], stock] = await together(
    () => transaction.insert(productSales).values(values).returning(),
    () => (product.trackStock ? changeStock(transaction, ctx, taken) : undefined),
  );
  const sale = row as ProductSale;
  if (!product.trackStock) return sale;
  if (stock === undefined) {
    throw notEnough('STOCK_TAKEN', product, 'another sale took it first. Refresh and try again.', sale.qty);
  }
  await noteMovement(transaction, ctx, { ...taken, type: 'sale', referenceId: sale.id });
  return sale;
}

function notEnough(code: RefusalCode, product: Product, why: string, need: number) {
  const name = product.name || product.nameAr || 'this product';
  return codedError(code, `Not enough stock for ${name} — ${why}`, {
    name,
    have: product.currentStock,
    need,
  });
}

/** Also puts the units back, if the product tracks stock now. A promotion that the sale earned stays. */
export async function voidSale(db: Database, ctx: SessionContext, id: string) {
  requireTenant(ctx);
  const sale = await ownSales.get(db, ctx, id);
  if (!sale) return;
  const product = await ownProducts.get(db, ctx, sale.productId);
  if (!product) throw refused('gone', 'Underlying product missing — cannot void');

  await db.transaction(async transaction => {
    // If two desks void the sale at once, only one puts the units back.
    const theSale = and(eq(productSales.id, id), ofTenant(ctx, productSales));
    const { rowCount } = await transaction.delete(productSales).where(theSale);
    if (!rowCount || !product.trackStock) return;
    await moveStock(transaction, ctx, {
      productId: product.id,
      type: 'adjustment',
      qty: sale.qty,
      reason: `Void of sale ${sale.id.slice(0, 8)}`,
      referenceId: sale.id,
    });
  });
}
