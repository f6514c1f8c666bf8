import { test } from 'vitest';
import { isOverdue } from '../../../common/memberships.ts';
import { sumOf } from '../../../common/sum.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';
import { type Draw, play } from '../../../tests/support/dice.ts';

const { host, make, query, hostOf } = await startCentre();
const random = createRandom('shop');

type Desk = typeof host.api;
type Hand = Draw<Centre, Desk>;
const desks: [Desk, Desk] = [host.api, (await hostOf('admin@alpha.test')).api];

interface Product {
  id: string;
  price: number;
  stock: number;
  keepsStock: boolean;
  isArchived: boolean;
}
interface Tier {
  id: string;
  rank: number;
  percent: number;
  /** Students who have spent this much in the shop get the tier. */
  minSpend?: number;
  isArchived: boolean;
}
interface Sale {
  id: string;
  product: number;
  qty: number;
  total: number;
  student?: string;
}
interface Membership {
  student: string;
  tier: number;
  isAuto: boolean;
  paid: number;
  hasEnded: boolean;
}
interface Centre {
  products: Product[];
  tiers: Tier[];
  students: string[];
  sales: Sale[];
  memberships: Membership[];
}

const heldBy = ({ memberships }: Centre, student?: string) =>
  memberships.find(membership => membership.student === student && !membership.hasEnded);

function promote(centre: Centre, student: string) {
  const spent = sumOf(
    centre.sales.filter(sale => sale.student === student),
    'total',
  );
  const earned = centre.tiers
    .filter(({ isArchived, minSpend }) => !isArchived && minSpend && minSpend <= spent)
    .sort((a, b) => b.rank - a.rank)[0];
  const held = heldBy(centre, student);
  if (!earned || (held && (!held.isAuto || (centre.tiers[held.tier]?.rank ?? 0) >= earned.rank))) return;
  place(centre, { student, tier: centre.tiers.indexOf(earned), isAuto: true, paid: 0 });
}

function place(centre: Centre, membership: Omit<Membership, 'hasEnded'>) {
  const held = heldBy(centre, membership.student);
  if (held) held.hasEnded = true;
  centre.memberships.push({ ...membership, hasEnded: false });
}

async function open(): Promise<Centre> {
  const [desk] = desks;
  const centre: Centre = { products: [], tiers: [], students: [], sales: [], memberships: [] };
  for (const [i, price] of [50, 100, 20].entries()) {
    const { id } = await desk.inventory.createProduct({
      name: `P${i}`,
      price,
      currentStock: 3,
      minStockAlert: 1,
    });
    centre.products.push({ id, price, stock: 3, keepsStock: true, isArchived: false });
  }
  for (const [i, minSpend] of [undefined, 200, 500].entries()) {
    const percent = 10 + 20 * i;
    const entryMode = minSpend ? 'auto' : 'paid';
    const { id } = await desk.memberships.createTier({
      name: `T${i}`,
      rank: i + 1,
      entryMode,
      autoMinSpendEgp: minSpend,
      discountProductsPercent: percent,
    });
    centre.tiers.push({ id, rank: i + 1, percent, minSpend, isArchived: false });
  }
  for (let i = 0; i < 4; i++) centre.students.push((await make.student()).id);
  return centre;
}

const sumOfTotals = (sales: { total: string }[]) => sales.reduce((sum, { total }) => sum + Number(total), 0);

async function look({ products, tiers, students }: Centre, { inventory, memberships }: Desk) {
  const [listed, low, lowCount, sales, shop, income, summary, held] = await Promise.all([
    inventory.listProducts({ includeArchived: true }),
    inventory.listProducts({ lowStockOnly: true }),
    inventory.lowStockCount(),
    inventory.listSales(),
    inventory.salesSummary(),
    memberships.revenueSummary(),
    memberships.summary({ asShown: true }),
    memberships.listHeldTiers(students),
  ]);
  return {
    products: await Promise.all(
      products.map(async ({ id }) => {
        const sold = shop.topProducts.find(({ productId }) => productId === id);
        return {
          stock: listed.find(product => product.id === id)?.currentStock,
          ledger: sumOf(await inventory.listMovements(id), 'qty'),
          isLow: low.some(product => product.id === id),
          sold: [sold?.unitsSold ?? 0, sold?.revenue ?? 0],
        };
      }),
    ),
    students: await Promise.all(
      students.map(async id => {
        const { membership, tier } = await memberships.getStudentMembership(id);
        return {
          spent: sumOfTotals(await inventory.listForStudent(id)),
          paid: await memberships.sumPaid(id),
          onProfile: membership && !isOverdue(membership) ? tier?.id : undefined,
          onList: held.find(({ studentId }) => studentId === id)?.tier.id,
        };
      }),
    ),
    tiers: await Promise.all(
      tiers.map(async ({ id: tierId }) => {
        const members = await memberships.listMembers(tierId);
        const others = await memberships.listEligibleStudents({ tierId, asShown: true });
        return [members.filter(({ membership }) => !isOverdue(membership)).length, others.length];
      }),
    ),
    lowCount,
    sales: [shop.salesCount, shop.totalRevenue, sumOfTotals(sales)],
    income: [income.salesCount, income.totalRevenue],
    summary,
  };
}

function tell(centre: Centre) {
  const { products, tiers, students, sales, memberships } = centre;
  const isLow = (product: Product) => !product.isArchived && product.keepsStock && product.stock <= 1;
  const lasting = memberships.filter(({ hasEnded }) => !hasEnded);
  const paid = memberships.filter(({ paid }) => paid > 0);
  const revenue = sumOf(sales, 'total');
  return {
    products: products.map((product, place) => {
      const sold = sales.filter(sale => sale.product === place);
      const { stock } = product;
      return {
        stock,
        ledger: stock,
        isLow: isLow(product),
        sold: [sumOf(sold, 'qty'), sumOf(sold, 'total')],
      };
    }),
    students: students.map(id => {
      const tier = tiers[heldBy(centre, id)?.tier ?? -1]?.id;
      const ofHis = ({ student }: Sale | Membership) => student === id;
      return {
        spent: sumOf(sales.filter(ofHis), 'total'),
        paid: sumOf(paid.filter(ofHis), 'paid'),
        onProfile: tier,
        onList: tier,
      };
    }),
    tiers: tiers.map((_, place) => {
      const members = lasting.filter(({ tier }) => tier === place).length;
      return [members, students.length - members];
    }),
    lowCount: products.filter(isLow).length,
    sales: [sales.length, revenue, revenue],
    income: [paid.length, sumOf(paid, 'paid')],
    summary: {
      tierCount: tiers.filter(({ isArchived }) => !isArchived).length,
      activeMembers: lasting.length,
    },
  };
}

const draw = (list: unknown[]) => random.int(0, list.length - 1);

const sell: Hand = ({ products, students }, { inventory }) => {
  const [product, qty] = [draw(products), random.pick([1, 1, 1, 2, 3])];
  const student = random.chance(0.8) ? random.pick(students) : undefined;
  const price = random.chance(0.2) ? random.int(0, 3) * 10 : undefined;
  const { id: productId } = products[product] as Product;
  return {
    name: `sell ${qty} P${product} at ${price} to ${students.indexOf(student ?? '')}`,
    take: () => inventory.sell({ productId, qty, studentId: student, unitPrice: price }),
    reckon(centre, sale) {
      const sold = centre.products[product] as Product;
      if (sold.isArchived || (student && !centre.students.includes(student))) return false;
      if (sold.keepsStock && sold.stock < qty) return false;
      const percent = centre.tiers[heldBy(centre, student)?.tier ?? -1]?.percent ?? 0;
      const unit = price ?? sold.price - Math.round((sold.price * percent) / 100);
      if (sold.keepsStock) sold.stock -= qty;
      centre.sales.push({ id: sale?.id, product, qty, total: unit * qty, student });
      if (student) promote(centre, student);
    },
  };
};

const takeBack: Hand = ({ sales }, { inventory }) => {
  if (!sales.length) return undefined;
  const { id } = random.pick(sales);
  return {
    name: `take back ${id.slice(0, 4)}`,
    take: () => inventory.voidSale(id),
    reckon(centre) {
      const at = centre.sales.findIndex(sale => sale.id === id);
      const [sale] = at < 0 ? [] : centre.sales.splice(at, 1);
      const product = centre.products[sale?.product ?? -1];
      if (sale && product?.keepsStock) product.stock += sale.qty;
    },
  };
};

const changeStock: Hand = ({ products }, { inventory }) => {
  const [product, qty] = [draw(products), random.int(1, 3)];
  const direction = random.pick(['in', 'out'] as const);
  const type = direction === 'in' && random.chance(0.5) ? 'restock' : 'adjustment';
  const { id: productId } = products[product] as Product;
  return {
    name: `${type} ${direction} ${qty} P${product}`,
    take: () => inventory.adjustStock({ productId, type, direction, qty }),
    reckon(centre) {
      const changed = centre.products[product] as Product;
      const stock = changed.stock + (direction === 'in' ? qty : -qty);
      if (!changed.keepsStock || stock < 0) return false;
      changed.stock = stock;
    },
  };
};

const changeProduct: Hand = ({ products }, { inventory }) => {
  const product = draw(products);
  const { id, isArchived, keepsStock } = products[product] as Product;
  const changes = random.pick([
    { price: random.int(1, 10) * 10 },
    { isArchived: !isArchived },
    { keepsStock: !keepsStock },
  ]) as Partial<Product>;
  return {
    name: `P${product} ${JSON.stringify(changes)}`,
    take: () =>
      changes.isArchived === undefined
        ? inventory.updateProduct(id, { price: changes.price, trackStock: changes.keepsStock })
        : inventory[changes.isArchived ? 'archiveProduct' : 'unarchiveProduct'](id),
    reckon: centre => Object.assign(centre.products[product] as Product, changes),
  };
};

const assign: Hand = ({ tiers, students }, { memberships }) => {
  const [tier, studentId] = [draw(tiers), random.pick(students)];
  const amountEgp = random.int(1, 5) * 100;
  return {
    name: `${students.indexOf(studentId)} on T${tier} for ${amountEgp}`,
    take: () =>
      memberships.assignTier({
        studentId,
        tierId: tiers[tier]?.id ?? '',
        payment: { amountEgp, method: 'cash' },
      }),
    reckon(centre) {
      if (centre.tiers[tier]?.isArchived || !centre.students.includes(studentId)) return false;
      if (heldBy(centre, studentId)?.tier === tier) return;
      place(centre, { student: studentId, tier, isAuto: false, paid: tier === 0 ? amountEgp : 0 });
    },
  };
};

const end: Hand = ({ students }, { memberships }) => {
  const studentId = random.pick(students);
  const expires = random.chance(0.5);
  const past = `update student_memberships set expires_at = now() - interval '1 minute'
    where status = 'active' and student_id = $1`;
  return {
    name: `${students.indexOf(studentId)} ${expires ? 'runs out' : 'cancels'}`,
    take: () => (expires ? query(past, [studentId]) : memberships.cancelMembership({ studentId })),
    reckon(centre) {
      if (!expires && !centre.students.includes(studentId)) return false;
      const held = heldBy(centre, studentId);
      if (held) held.hasEnded = true;
    },
  };
};

const changeTier: Hand = ({ tiers }, { memberships }) => {
  const tier = draw(tiers);
  const { id, isArchived } = tiers[tier] as Tier;
  const changes = random.pick([
    { percent: random.int(0, 5) * 10 },
    { isArchived: !isArchived },
  ]) as Partial<Tier>;
  return {
    name: `T${tier} ${JSON.stringify(changes)}`,
    take: () =>
      changes.isArchived === undefined
        ? memberships.updateTier({ id, discountProductsPercent: changes.percent })
        : memberships[changes.isArchived ? 'archiveTier' : 'unarchiveTier'](id),
    reckon: centre => Object.assign(centre.tiers[tier] as Tier, changes),
  };
};

/** Deletes a student with his membership payments. His purchases in the shop stay. */
const replaceStudent: Hand = (centre, desk) => {
  const leaving = random.pick(centre.students);
  return {
    name: `${centre.students.indexOf(leaving)} is deleted, another comes`,
    async take() {
      await desk.students.delete(leaving);
      return make.student();
    },
    reckon(centre, student) {
      const at = centre.students.indexOf(leaving);
      if (at < 0) return false;
      centre.students[at] = student?.id;
      centre.memberships = centre.memberships.filter(({ student }) => student !== leaving);
      for (const sale of centre.sales) if (sale.student === leaving) sale.student = undefined;
    },
  };
};

test('sales, returns, deliveries and payments add up on every page', async () => {
  await play(await open(), {
    random,
    desks,
    dice: [
      [12, sell],
      [4, takeBack],
      [6, changeStock],
      [3, changeProduct],
      [3, assign],
      [2, end],
      [2, changeTier],
      [1, replaceStudent],
    ],
    steps: 120,
    look,
    tell,
  });
});
