import { and, desc, eq, isNull, or } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { register } from '../lib/registry.ts';
import { inUse, ofTenant } from '../lib/rows.ts';
import {
  createProduct,
  lowOnStock,
  ownProducts,
  type ProductInput,
  type ProductPatch,
  updateProduct,
} from '../lib/shop/products.ts';
import { type SaleInput, sell, voidSale } from '../lib/shop/sales.ts';
import {
  listSales,
  listStudentSales,
  type SalesFilter,
  type SummaryFilter,
  summarizeSales,
} from '../lib/shop/sales-lists.ts';
import { adjustStock, type StockChange } from '../lib/shop/stock.ts';

const { products, productSales: sales, productStockMovements: movements } = schema;

interface ProductFilter {
  includeArchived?: boolean;
  lowStockOnly?: boolean;
  /** Includes products that belong to no branch. */
  branchId?: string | null;
}

export const inventoryOperations = {
  listProducts: (ctx: SessionContext, { includeArchived, lowStockOnly, branchId }: ProductFilter) =>
    getDb()
      .select()
      .from(products)
      .where(
        and(
          inUse(ctx, products),
          includeArchived ? undefined : eq(products.archived, false),
          lowStockOnly ? lowOnStock : undefined,
          branchId ? or(eq(products.branchId, branchId), isNull(products.branchId)) : undefined,
        ),
      )
      .orderBy(products.name, products.nameAr),

  getProduct: (ctx: SessionContext, id: string) => ownProducts.get(getDb(), ctx, id),

  lowStockCount: async (ctx: SessionContext) =>
    getDb().$count(products, and(ofTenant(ctx, products), eq(products.archived, false), lowOnStock)),

  countSales: async (ctx: SessionContext, productId: string) =>
    getDb().$count(sales, and(ofTenant(ctx, sales), eq(sales.productId, productId))),

  async createProduct(ctx: SessionContext, input: ProductInput) {
    await requirePermission(ctx, 'inventory.create');
    return createProduct(getDb(), ctx, input);
  },

  async updateProduct(ctx: SessionContext, { id, patch }: { id: string; patch: ProductPatch }) {
    await requirePermission(ctx, 'inventory.edit');
    return updateProduct(getDb(), ctx, id, patch);
  },

  archiveProduct: (ctx: SessionContext, id: string) => setArchived(ctx, id, true),
  unarchiveProduct: (ctx: SessionContext, id: string) => setArchived(ctx, id, false),

  async adjustStock(ctx: SessionContext, change: StockChange) {
    await requirePermission(ctx, 'inventory.edit');
    return { ok: true, newStock: await adjustStock(getDb(), ctx, change) };
  },

  async listMovements(ctx: SessionContext, productId: string) {
    const ledger = getDb()
      .select()
      .from(movements)
      .where(and(ofTenant(ctx, movements), eq(movements.productId, productId)))
      .orderBy(desc(movements.createdAt));
    const [found] = await Promise.all([ledger, ownProducts.get(getDb(), ctx, productId)]);
    return found;
  },

  sell: (ctx: SessionContext, input: SaleInput) => sell(getDb(), ctx, input),

  async voidSale(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'inventory.sell');
    await voidSale(getDb(), ctx, id);
    return { ok: true };
  },

  listSales: (ctx: SessionContext, filter: SalesFilter) => listSales(getDb(), ctx, filter),

  listForStudent: async (ctx: SessionContext, studentId: string) =>
    studentId ? listStudentSales(getDb(), ctx, studentId) : [],

  salesSummary: (ctx: SessionContext, filter: SummaryFilter) => summarizeSales(getDb(), ctx, filter),
};

export function registerInventoryHandlers() {
  register('inventory', inventoryOperations);
}

async function setArchived(ctx: SessionContext, id: string, archived: boolean) {
  await requirePermission(ctx, 'inventory.edit');
  await ownProducts.update(getDb(), ctx, id, { archived });
  return { ok: true };
}
