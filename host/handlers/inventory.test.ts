import { expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';
import { refusals } from '../../tests/support/refusals.ts';

const { api, make, query, hostOf } = await startCentre();
const { inventory } = api;
const refusal = (message: string) => ({ message: expect.stringContaining(message) });
const stockOf = async (id: string) => (await inventory.getProduct(id))?.currentStock;

let rank = 0;
async function memberWith(discountProductsPercent: number, expiresAt?: Date) {
  const tier = await make.row(schema.membershipTiers, {
    name: `Tier ${++rank}`,
    rank,
    discountProductsPercent,
  });
  const { id: studentId } = await make.student();
  await make.row(schema.studentMemberships, { studentId, tierId: tier.id, expiresAt });
  return { studentId, tierId: tier.id };
}

test('a product is stored tidy, with its opening stock in the ledger; a patch changes what it carries', async () => {
  const made = await inventory.createProduct({
    nameAr: ' مذكرة ',
    name: ' ',
    sku: ' N-1 ',
    price: 12.5,
    cost: '',
    currentStock: 5,
  });
  expect(made).toMatchObject({
    name: null,
    nameAr: 'مذكرة',
    sku: 'N-1',
    price: '12.50',
    cost: null,
    trackStock: true,
  });
  expect(await inventory.listMovements(made.id)).toMatchObject([
    { type: 'initial', qty: 5, reason: 'Opening stock' },
  ]);

  const patch = { sku: 'N-1', cost: 7, minStockAlert: 5, currentStock: 99 };
  expect(await inventory.updateProduct(made.id, patch)).toMatchObject({
    price: '12.50',
    cost: '7.00',
    currentStock: 5,
  });
  expect(await inventory.listProducts({ lowStockOnly: true })).toMatchObject([{ id: made.id }]);

  const foreignBranch = await make.row(schema.branches, { name: 'Theirs', tenantId: BETA });
  for (const [input, message] of [
    [{ name: ' ' }, 'Product name is required'],
    [{ sku: 'N-1 ' }, 'SKU "N-1" is already used by another product'],
    [{ price: -1 }, 'Price must be a non-negative number'],
    [{ cost: 'cheap' }, 'Price must be a non-negative number'],
    [{ currentStock: 2.5 }, 'Quantity must be a whole number'],
    [{ currentStock: -3 }, 'Quantity cannot be negative'],
    [{ branchId: foreignBranch.id }, 'Branch'],
  ] as const) {
    await expect(inventory.createProduct({ name: 'Pen', ...input })).rejects.toMatchObject(refusal(message));
  }
  await inventory.archiveProduct(made.id);
  expect(await inventory.listProducts()).toEqual([]);
  expect(await inventory.lowStockCount()).toBe(0);
  await expect(inventory.sell({ productId: made.id, qty: 1 })).rejects.toMatchObject(refusal('archived'));
});

test('stock is received and corrected, never below zero', async () => {
  const { id: productId } = await inventory.createProduct({ name: 'Ruler', currentStock: 2 });
  for (const [change, message] of [
    [{ direction: 'out', qty: 5 }, 'below zero (current: 2, change: -5)'],
    [{ qty: 1 }, 'direction must be'],
    [{ direction: 'in', qty: -1 }, 'greater than zero'],
    [{ type: 'sale', qty: 1 }, 'Use inventory:sell'],
  ] as const) {
    const adjusted = inventory.adjustStock({ productId, type: 'adjustment', ...change });
    await expect(adjusted).rejects.toMatchObject(refusal(message));
  }
  await expect(inventory.sell({ productId, qty: 3 })).rejects.toMatchObject(
    refusal('Ruler — have 2, need 3'),
  );
  expect(await inventory.adjustStock({ productId, type: 'restock', direction: 'out', qty: 3 })).toEqual({
    ok: true,
    newStock: 5,
  });
  await inventory.adjustStock({ productId, type: 'adjustment', direction: 'out', qty: 5 });
  expect((await inventory.listMovements(productId)).map(({ qty }) => qty)).toEqual([-5, 3, 2]);

  const owed = await make.earlier.productBelowZero();
  const arrived = { type: 'restock', direction: 'in', qty: 2 } as const;
  expect(await inventory.adjustStock({ productId: owed.id, ...arrived })).toMatchObject({ newStock: -1 });
});

test.each([
  [45.5, 10, 3, '40.50', '121.50', '15.00', '45.50'],
  [25, 10, 1, '22.00', '22.00', '3.00', '25.00'],
  [4, 10, 2, '4.00', '8.00', '0.00', null],
  [50, 57, 1, '21.00', '21.00', '29.00', '50.00'],
  [12.5, 100, 2, '0.00', '0.00', '25.00', '12.50'],
  [12.25, 100, 1, '0.00', '0.00', '12.25', '12.25'],
])(
  '%d pounds at %d percent, %d times',
  async (price, percent, qty, unitPrice, total, discountEgp, originalUnitPrice) => {
    const { studentId, tierId } = await memberWith(percent);
    const { id: productId } = await inventory.createProduct({ name: 'Fee', price, trackStock: false });
    const amounts = {
      unitPrice,
      total,
      discountEgp,
      originalUnitPrice,
      membershipTierId: originalUnitPrice && tierId,
    };
    expect(await inventory.sell({ productId, studentId, qty })).toMatchObject(amounts);
    expect(await inventory.listForStudent(studentId)).toMatchObject([{ ...amounts, productName: 'Fee' }]);
    expect(await inventory.listMovements(productId)).toEqual([]);
  },
);

test('a typed price and an overdue membership get no discount', async () => {
  const { id: productId } = await inventory.createProduct({ name: 'Pack', price: 100, trackStock: false });
  const sale = { productId, qty: 1, studentId: (await memberWith(20)).studentId };
  expect(await inventory.sell({ ...sale, unitPrice: 100 })).toMatchObject({
    total: '100.00',
    membershipTierId: null,
  });
  expect(await inventory.sell({ ...sale, unitPrice: 0 })).toMatchObject({ total: '0.00' });
  const { studentId } = await memberWith(20, new Date('2020-01-01'));
  expect(await inventory.sell({ ...sale, studentId })).toMatchObject({ total: '100.00' });
});

test('a sale is refused at another total than the buyer was told', async () => {
  const { studentId } = await memberWith(15, new Date(0));
  const { id: productId } = await inventory.createProduct({ name: 'Course', price: 185, trackStock: false });
  const sale = { productId, studentId, qty: 1 };
  await expect(inventory.sell({ ...sale, total: '157.00' })).rejects.toMatchObject({
    code: 'TOTAL_CHANGED',
    details: { total: '185.00' },
  });
  expect(await inventory.listForStudent(studentId)).toEqual([]);
  expect(await inventory.sell({ ...sale, total: 185 })).toMatchObject({ total: '185.00' });
});

test('a sale promotes its buyer, and stands when the promotion fails', async () => {
  const tier = await api.memberships.createTier({
    name: 'Patron',
    rank: 99,
    entryMode: 'auto',
    autoMinSpendEgp: 5000,
  });
  const { id: productId } = await inventory.createProduct({ name: 'Course', price: 5000, trackStock: false });
  const { id: studentId } = await make.student();
  await query('alter table membership_audit add constraint broken check (false) not valid');
  await inventory.sell({ productId, studentId, qty: 1 });
  await query('alter table membership_audit drop constraint broken');
  expect(await api.memberships.getStudentMembership(studentId)).toMatchObject({ tier: null });
  await inventory.sell({ productId, studentId, qty: 1 });
  expect(await api.memberships.getStudentMembership(studentId)).toMatchObject({ tier });
  expect(await inventory.listForStudent(studentId)).toHaveLength(2);
});

test('twenty sales and voids at once from two computers leave the stock equal to its movements', async () => {
  const desks = [inventory, (await hostOf('admin@alpha.test')).api.inventory];
  const { id: productId } = await inventory.createProduct({ name: 'Book', price: 80, currentStock: 8 });
  const earlier = await Promise.all([1, 2, 3].map(() => inventory.sell({ productId, qty: 2 })));

  const voids = desks.flatMap(desk => earlier.map(({ id }) => desk.voidSale(id)));
  const sales = desks.flatMap(desk => Array.from({ length: 7 }, () => desk.sell({ productId, qty: 1 })));
  const [refused] = await Promise.all([refusals(sales), ...voids]);

  for (const reason of refused) expect(reason).toMatchObject(refusal('Not enough stock for Book'));
  const sold = sales.length - refused.length;
  const movements = await inventory.listMovements(productId);
  expect(sold).toBeLessThanOrEqual(8);
  expect(await stockOf(productId)).toBe(8 - sold);
  expect(movements.reduce((sum, { qty }) => sum + qty, 0)).toBe(8 - sold);
  expect(movements.filter(({ reason }) => reason?.startsWith('Void of sale'))).toHaveLength(3);
  expect(await inventory.listSales({ productId })).toHaveLength(sold);
});

test("the summary counts both ends of its span, and for a branch only its students' purchases", async () => {
  const { id: branchId } = await make.row(schema.branches, { name: 'Dokki' });
  const { id: studentId } = await make.student({ branchId });
  const { id: productId } = await inventory.createProduct({ name: 'Card', price: 10.1, trackStock: false });
  const [from, to] = ['2021-03-01T00:00:00Z', '2021-03-31T00:00:00Z'];
  await inventory.sell({ productId, qty: 1, soldAt: from });
  await inventory.sell({ productId, qty: 2, soldAt: to, studentId });
  await inventory.sell({ productId, qty: 4, soldAt: '2021-03-31T00:00:01Z', studentId });

  expect(await inventory.salesSummary({ from, to })).toEqual({
    totalRevenue: 30.3,
    salesCount: 2,
    topProducts: [{ productId, productName: 'Card', productNameAr: null, unitsSold: 3, revenue: 30.3 }],
  });
  expect(await inventory.salesSummary({ from, to, branchId })).toMatchObject({
    totalRevenue: 20.2,
    salesCount: 1,
  });
});

test('another centre reaches nothing, and a teacher sells nothing', async () => {
  const { id: productId } = await inventory.createProduct({ name: 'Ours', currentStock: 2 });
  const sale = await inventory.sell({ productId, qty: 1 });
  const beta = (await hostOf('owner@beta.test')).api.inventory;
  const foreign = refusal('does not belong to your tenant');
  await expect(beta.sell({ productId, qty: 1 })).rejects.toMatchObject(foreign);
  await expect(beta.voidSale(sale.id)).rejects.toMatchObject(foreign);
  await expect(beta.listMovements(productId)).rejects.toMatchObject(foreign);
  expect(await beta.salesSummary()).toEqual({ totalRevenue: 0, salesCount: 0, topProducts: [] });
  const teacher = (await hostOf('teacher@alpha.test')).api.inventory;
  await expect(teacher.voidSale(sale.id)).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  expect(await stockOf(productId)).toBe(1);
});
