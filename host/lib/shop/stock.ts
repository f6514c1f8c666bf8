import { and, eq, gte, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { SessionContext } from '../identity/session.ts';
import { requireTenant } from '../identity/tenant.ts';
import { optionalText } from '../input.ts';
import { codedError, refused } from '../reasons.ts';
import { ofTenant } from '../rows.ts';
import { type Amount, toQuantity } from './amounts.ts';
import { ownProducts } from './products.ts';

const { products, productStockMovements } = schema;

type Movement = Omit<typeof productStockMovements.$inferInsert, 'tenantId' | 'createdBy'>;

/** Also records the movement. Returns the new stock, or undefined if there is too little. */
export async function moveStock(transaction: Database, ctx: SessionContext, movement: Movement) {
  const stock = await changeStock(transaction, ctx, movement);
  if (stock !== undefined) await noteMovement(transaction, ctx, movement);
  return stock;
}

/** The update checks whether there is enough, since a row read earlier may be out of date. */
export async function changeStock(
  transaction: Database,
  ctx: SessionContext,
  { productId, qty }: Pick<Movement, 'productId' | 'qty'>,
) {
  const enough = qty < 0 ? gte(products.currentStock, -qty) : undefined;
  const [product] = await transaction
    .update(products)
    .set({ currentStock: sql`${products.currentStock} + ${qty}` })
    .where(and(ofTenant(ctx, products), eq(products.id, productId), enough))
    .returning({ stock: products.currentStock });
  return product?.stock;
}

export async function noteMovement(transaction: Database, ctx: SessionContext, movement: Movement) {
  await transaction
    .insert(productStockMovements)
    .values({ ...movement, tenantId: requireTenant(ctx), createdBy: ctx.user.id });
}

export interface StockChange {
  productId: string;
  type: Movement['type'];
  direction?: 'in' | 'out';
  qty: Amount;
  reason?: string | null;
  /** The stock that the screen showed. If it is no longer so, the change is refused. */
  seen?: number;
}

export async function adjustStock(db: Database, ctx: SessionContext, change: StockChange) {
  requireTenant(ctx);
  const { productId, type, seen } = change;
  if (!productId) throw refused('product_missing', 'Product is required');
  const qty = signedQuantity(change);
  const { trackStock, currentStock } = await ownProducts.find(db, ctx, productId);
  if (!trackStock) {
    throw codedError(
      'STOCK_NOT_TRACKED',
      'This product does not track stock — adjustments are not applicable',
    );
  }
  if (qty < 0 && currentStock + qty < 0) {
    const message = `Adjustment would drop stock below zero (current: ${currentStock}, change: ${qty})`;
    throw codedError('STOCK_BELOW_ZERO', message, { have: currentStock, need: -qty });
  }
  const movement = { productId, type, qty, reason: optionalText(change.reason) };
  return db.transaction(async transaction => {
    const newStock = await moveStock(transaction, ctx, movement);
    if (newStock === undefined || (seen !== undefined && newStock !== seen + qty)) {
      throw codedError(
        'STOCK_CHANGED',
        'Stock changed while this adjustment was in flight. Refresh and try again.',
      );
    }
    return newStock;
  });
}

function signedQuantity({ type, direction, qty }: StockChange) {
  if (type === 'sale') throw refused('invalid_value', 'Use inventory:sell to record a sale, not adjustStock');
  if (!['restock', 'adjustment', 'initial'].includes(type))
    throw refused('invalid_value', 'Invalid movement type');
  const units = toQuantity(qty);
  if (type !== 'adjustment' || direction === 'in') return units;
  if (direction === 'out') return -units;
  throw refused('invalid_value', 'Adjustment direction must be "in" or "out"');
}
