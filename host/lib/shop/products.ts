import { and, eq, gt, lte, ne } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Product } from '../../../db/schema/index.ts';
import type { SessionContext } from '../identity/session.ts';
import { requireTenant } from '../identity/tenant.ts';
import { optionalText } from '../input.ts';
import { codedError, refused } from '../reasons.ts';
import { assertOwnReferences, ofTenant, ownedRows } from '../rows.ts';
import { type Amount, isAbsent, toNumeric, toStockLevel } from './amounts.ts';

const { branches, products, productStockMovements } = schema;

export const ownProducts = ownedRows(products, 'Product');

export const lowOnStock = and(
  eq(products.trackStock, true),
  gt(products.minStockAlert, 0),
  lte(products.currentStock, products.minStockAlert),
);

export type ProductPatch = Partial<
  Pick<Product, 'name' | 'nameAr' | 'sku' | 'description' | 'trackStock' | 'branchId'> &
    Record<'price' | 'cost' | 'minStockAlert', Amount>
>;
export type ProductInput = ProductPatch & { currentStock?: Amount };

export async function createProduct(db: Database, ctx: SessionContext, input: ProductInput) {
  const tenantId = requireTenant(ctx);
  assertNamed(input);
  const trackStock = input.trackStock !== false;
  const currentStock = trackStock ? toStockLevel(input.currentStock) : 0;
  await assertAcceptable(db, ctx, input);
  const values = { ...columnsOf(input), tenantId, trackStock, currentStock };

  return db.transaction(async transaction => {
    const [product] = (await transaction.insert(products).values(values).returning()) as [Product];
    if (currentStock > 0) {
      await transaction.insert(productStockMovements).values({
        tenantId,
        productId: product.id,
        type: 'initial',
        qty: currentStock,
        reason: 'Opening stock',
        createdBy: ctx.user.id,
      });
    }
    return product;
  });
}

/** Doesn't change the stock: that takes a movement. */
export async function updateProduct(db: Database, ctx: SessionContext, id: string, patch: ProductPatch) {
  requireTenant(ctx);
  const stored = await ownProducts.find(db, ctx, id);
  if (patch.name !== undefined && patch.nameAr !== undefined) assertNamed(patch);
  await assertAcceptable(db, ctx, patch, stored);
  return ownProducts.update(db, ctx, id, columnsOf(patch));
}

function assertNamed({ name, nameAr }: ProductPatch) {
  if (!optionalText(name) && !optionalText(nameAr))
    throw refused('name_required', 'Product name is required (English or Arabic)');
}

/** Throws if the code is taken, or the branch is another centre's. */
async function assertAcceptable(db: Database, ctx: SessionContext, input: ProductPatch, stored?: Product) {
  const sku = optionalText(input.sku);
  const others = and(ofTenant(ctx, products), stored && ne(products.id, stored.id));
  const [[holder]] = await Promise.all([
    sku
      ? db
          .select({ id: products.id })
          .from(products)
          .where(and(others, eq(products.sku, sku)))
      : [],
    input.branchId !== stored?.branchId &&
      assertOwnReferences(db, ctx, { Branch: [branches, input.branchId] }),
  ]);
  if (holder) throw codedError('SKU_TAKEN', `SKU "${sku}" is already used by another product`, { sku });
}

/** Missing fields stay undefined, so that they aren't written. */
function columnsOf(input: ProductPatch) {
  const read = <Given, Stored>(value: Given | undefined, convert: (value: Given) => Stored) =>
    value === undefined ? undefined : convert(value);
  return {
    name: read(input.name, optionalText),
    nameAr: read(input.nameAr, optionalText),
    sku: read(input.sku, optionalText),
    description: read(input.description, optionalText),
    price: read(input.price, toNumeric),
    cost: read(input.cost, cost => (isAbsent(cost) ? null : toNumeric(cost))),
    minStockAlert: read(input.minStockAlert, toStockLevel),
    trackStock: read(input.trackStock, Boolean),
    branchId: read(input.branchId, id => id || null),
  };
}
