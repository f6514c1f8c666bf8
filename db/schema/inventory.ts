/*
 * Stores the products of a centre, their sales and the changes to their stock. The product row
 * holds the current stock as a number, while the other two tables hold history. A product that has
 * sales can't be deleted; one without sales takes its stock movements with it.
 */
import { boolean, index, integer, numeric, pgTable, text, uniqueIndex, uuid } from 'drizzle-orm/pg-core';
import { students } from './academic.ts';
import { archivedForVerticalSwitchAt, createdAt, id, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/**
 * Holds up to 9999999999.99. Drizzle reads and writes it as a string, which keeps the decimals
 * exact, but `'10.00' + '2.50'` gives '10.002.50', so convert before calculating.
 */
const money = () => numeric({ precision: 12, scale: 2 });

/**
 * A SKU is unique within its centre, and products without one don't collide, since nulls count as
 * different. Inserting a stock movement doesn't change `currentStock` by itself.
 */
export const products = pgTable(
  'products',
  {
    id: id(),
    tenantId: tenantId(),
    name: text(),
    nameAr: text(),
    sku: text(),
    description: text(),
    price: money().notNull().default('0'),
    cost: money(),
    currentStock: integer().notNull().default(0),
    minStockAlert: integer().notNull().default(0),
    trackStock: boolean().notNull().default(true),
    archived: boolean().notNull().default(false),
    branchId: uuid(),
    archivedForVerticalSwitchAt: archivedForVerticalSwitchAt(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_products_tenant').on(t.tenantId),
    uniqueIndex('uniq_products_tenant_sku').on(t.tenantId, t.sku),
    index('idx_products_tenant_archived').on(t.tenantId, t.archived),
    index('idx_products_branch').on(t.branchId),
  ],
);

export type Product = typeof products.$inferSelect;

/**
 * Price, discount and total are stored with the sale, so a later price change leaves old sales
 * alone. `soldAt` and `createdAt` get the same time unless the insert gives one, and the index for
 * periods uses `soldAt`.
 */
export const productSales = pgTable(
  'product_sales',
  {
    id: id(),
    tenantId: tenantId(),
    productId: uuid()
      .notNull()
      .references(() => products.id, { onDelete: 'restrict' }),
    studentId: uuid().references(() => students.id, { onDelete: 'set null' }),
    qty: integer().notNull(),
    unitPrice: money().notNull(),
    total: money().notNull(),
    originalUnitPrice: money(),
    discountEgp: money().notNull().default('0'),
    membershipTierId: uuid(),
    notes: text(),
    soldAt: createdAt(),
    soldBy: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_product_sales_tenant').on(t.tenantId),
    index('idx_product_sales_product').on(t.productId),
    index('idx_product_sales_student').on(t.studentId),
    index('idx_product_sales_tenant_sold_at').on(t.tenantId, t.soldAt),
  ],
);

export type ProductSale = typeof productSales.$inferSelect;

/**
 * `type` has no default, so each insert has to say what caused the change. `referenceId` has no
 * foreign key and isn't checked.
 */
export const productStockMovements = pgTable(
  'product_stock_movements',
  {
    id: id(),
    tenantId: tenantId(),
    productId: uuid()
      .notNull()
      .references(() => products.id, { onDelete: 'cascade' }),
    type: text().$type<'initial' | 'restock' | 'adjustment' | 'sale'>().notNull(),
    qty: integer().notNull(),
    reason: text(),
    referenceId: uuid(),
    createdBy: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_stock_movements_tenant').on(t.tenantId),
    index('idx_stock_movements_product').on(t.productId),
    index('idx_stock_movements_tenant_created').on(t.tenantId, t.createdAt),
  ],
);
