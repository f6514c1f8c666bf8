import { and, count, desc, eq, inArray, sum } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { type TimeSpan, within } from '../time-span.ts';

const { products, productSales, students } = schema;
const { id, productId, studentId, qty, unitPrice, total, notes, soldAt, soldBy } = productSales;
const TOP_PRODUCTS = 10;

const PRODUCT = { productId, productName: products.name, productNameAr: products.nameAr };
const SALE = { id, qty, unitPrice, total, notes, soldAt, ...PRODUCT };

export type SalesFilter = TimeSpan & { productId?: string | null; studentId?: string | null };
export type SummaryFilter = TimeSpan & { branchId?: string | null };

export const listSales = (db: Database, ctx: Caller, filter: SalesFilter) =>
  db
    .select({ ...SALE, studentId, soldBy, studentName: students.fullName })
    .from(productSales)
    .innerJoin(products, referredBy(ctx, products, productId))
    .leftJoin(students, referredBy(ctx, students, studentId))
    .where(
      and(
        ofTenant(ctx, productSales),
        within(soldAt, filter),
        filter.productId ? eq(productId, filter.productId) : undefined,
        filter.studentId ? eq(studentId, filter.studentId) : undefined,
      ),
    )
    .orderBy(desc(soldAt));

export function listStudentSales(db: Database, ctx: Caller, buyerId: string) {
  const { originalUnitPrice, discountEgp, membershipTierId } = productSales;
  return db
    .select({ ...SALE, originalUnitPrice, discountEgp, membershipTierId })
    .from(productSales)
    .innerJoin(products, referredBy(ctx, products, productId))
    .where(and(ofTenant(ctx, productSales), eq(studentId, buyerId)))
    .orderBy(desc(soldAt), desc(productSales.createdAt));
}

/** Sales count for their student's branch, so sales to walk-in buyers count for none. */
export async function summarizeSales(db: Database, ctx: Caller, { branchId, ...span }: SummaryFilter) {
  const studentsOf = (branch: string) =>
    db
      .select({ id: students.id })
      .from(students)
      .where(and(ofTenant(ctx, students), eq(students.branchId, branch)));
  const counted = and(
    ofTenant(ctx, productSales),
    within(soldAt, span),
    branchId ? inArray(studentId, studentsOf(branchId)) : undefined,
  );
  const revenue = sum(total).mapWith(Number);
  const [[all], topProducts] = await Promise.all([
    db.select({ revenue, count: count() }).from(productSales).where(counted),
    db
      .select({ ...PRODUCT, unitsSold: sum(qty).mapWith(Number), revenue })
      .from(productSales)
      .innerJoin(products, referredBy(ctx, products, productId))
      .where(counted)
      .groupBy(productId, products.id)
      .orderBy(desc(revenue))
      .limit(TOP_PRODUCTS),
  ]);
  return { totalRevenue: all?.revenue ?? 0, salesCount: all?.count ?? 0, topProducts };
}
