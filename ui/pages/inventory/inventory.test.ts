import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, api, make, page, open, dialog, button } = await startScreens();

async function choose(item: string) {
  await button('إجراءات').click();
  await page.getByRole('menuitem', { name: item, exact: true }).click();
}

test('a product is added, loses its code, runs low, and is counted against what is stored', async () => {
  await open('/inventory');
  await button('منتج جديد').first().click();
  await dialog.getByLabel('الاسم (عربي)').fill('كشكول');
  await dialog.getByLabel('كود المنتج').fill('NB-1');
  await page.keyboard.press('Enter'); // as a barcode scanner does
  await page.keyboard.type('50');
  await page.keyboard.press('ArrowDown'); // takes nothing off
  await dialog.getByLabel('المخزون الافتتاحي').fill('1');
  await dialog.getByLabel('نبّهني').fill('5');
  await button('حفظ').click();
  await page.getByRole('cell', { name: 'NB-1' }).waitFor();

  await choose('إعادة تخزين');
  await dialog.getByLabel('الكمية').and(page.locator(':focus')).waitFor();
  await dialog.getByText('بعد الحفظ: 2', { exact: true }).waitFor();
  await page.keyboard.type('5'); // replaces the 1
  await dialog.getByText('بعد الحفظ: 6', { exact: true }).waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('تم تحديث المخزون').waitFor();

  await choose('تعديل');
  await dialog.getByLabel('كود المنتج').fill('');
  await button('حفظ').click();
  await page.getByText('تم حفظ المنتج').waitFor();
  expect(await api.inventory.listProducts()).toMatchObject([{ sku: null, price: '50.00', currentStock: 6 }]);

  await choose('تعديل المخزون');
  await dialog.getByRole('combobox').and(page.locator(':focus')).waitFor(); // the direction comes before the number
  await dialog.getByRole('combobox').click();
  await page.getByRole('option', { name: 'خصم من المخزون' }).click();
  await dialog.getByLabel('الكمية').fill('1.5');
  await button('حفظ').click();
  await page.getByText('الكمية لازم تكون أكبر من صفر').waitFor();
  await dialog.getByLabel('الكمية').fill('7');
  await button('حفظ').click();
  await page.getByText('مينفعش تخصم 7 — المخزون الحالي 6 بس.').waitFor();
  await dialog.getByLabel('الكمية').fill('3');
  await dialog.getByText('بعد الحفظ: 3', { exact: true }).waitFor();
  await button('حفظ').click();
  await page.getByText('3 · مخزون منخفض').waitFor();

  const [product] = await api.inventory.listProducts();
  const soldElsewhere = { type: 'adjustment', direction: 'out', qty: 2 } as const;
  await api.inventory.adjustStock({ productId: product?.id as string, ...soldElsewhere });
  ground.database.pause();
  await choose('تعديل المخزون');
  await dialog.getByText('المخزون الحالي: …').waitFor();
  await dialog.getByLabel('الكمية').fill('4');
  ground.database.resume();
  await dialog.getByText('المخزون الحالي: 1').waitFor();
  expect(await dialog.getByLabel('الكمية').inputValue()).toBe('4');

  await api.inventory.adjustStock({ productId: product?.id as string, type: 'restock', qty: 2 });
  await button('حفظ').click(); // the shelf was compared with 1
  await dialog.getByText('المخزون الحالي: 3').waitFor();
  await button('حفظ').click();
  await page.getByRole('cell', { name: '7', exact: true }).waitFor();
});

test('a member is charged what the preview promised, and a void gives the stock back', async () => {
  const product = await api.inventory.createProduct({
    name: 'Notes',
    nameAr: 'مذكرة',
    sku: '2000',
    price: 45.5,
    currentStock: 10,
  });
  await api.inventory.createProduct({ name: 'Eraser', nameAr: 'أستيكة', price: 20 });
  const { id: tierId } = await api.memberships.createTier({ name: 'Silver', discountProductsPercent: 10 });
  const { id: studentId } = await make.student();
  await api.memberships.assignTier({ studentId, tierId });
  await open(`/students/${studentId}?tab=sales`);
  await button('بيع لطالب').click();
  await dialog.getByRole('combobox').press('Enter');
  await page.getByRole('option', { name: 'مذكرة' }).waitFor();
  await page.keyboard.type('٢٠٠٠'); // finds the product's code, not another one's price
  await page.keyboard.press('Enter');
  await dialog.getByLabel('الكمية').fill('11');
  await button('تسجيل البيع').click();
  await page.getByText(/مذكرة.* المتاح 10 والمطلوب 11/).waitFor();
  await dialog.getByLabel('الكمية').fill('3');
  const shown = () => dialog.locator('dd').allInnerTexts();
  await expect.poll(shown).toEqual(['136.50', '− 15.00', '121.50']);
  await dialog.locator('.dialog-foot').getByText('121.50').waitFor(); // in view in the lowest window
  await api.inventory.updateProduct(product.id, { price: 50 });
  await button('تسجيل البيع').click();
  await page.getByText('السعر اتغيّر: الإجمالي بقى 135.00').waitFor();
  await expect.poll(shown).toEqual(['150.00', '− 15.00', '135.00']);
  await button('تسجيل البيع').click();
  await page.getByRole('row', { name: 'إجمالي الإيرادات 135.00' }).waitFor();

  await button('إلغاء البيع').click();
  const question = page.getByRole('alertdialog', { name: 'إلغاء البيع ده؟' });
  await question.getByText('مذكرة', { exact: true }).waitFor();
  await question.getByRole('button', { name: 'إلغاء البيع' }).click();
  await page.getByText('مفيش مبيعات منتجات للطالب ده لسه.').waitFor();
  expect(await api.inventory.getProduct(product.id)).toMatchObject({ currentStock: 10 });

  await open('/inventory');
  await page.getByRole('searchbox').fill('مذكرة');
  await choose('عرض السجل');
  await dialog.getByText(/^Void of sale \w{8}$/).waitFor();
  await dialog.getByText('Opening stock').waitFor();
});

test('a branch sells from its own stock, and whoever sees all branches sees whose stock it is', async () => {
  const stock = { nameAr: 'شنطة المركز', price: 200, currentStock: 5 };
  const [main] = await api.branches.list();
  const other = await api.branches.create({ name: 'مدينة نصر' });
  const bags = [main?.id, other.id].map(branchId => api.inventory.createProduct({ ...stock, branchId }));
  const [mainBag, otherBag] = await Promise.all(bags);
  await api.inventory.createProduct({ name: 'A', nameAr: 'يوميات', price: 1 });
  await open(`/students/${(await make.student()).id}?tab=sales`);
  const offers = async () => {
    await button('بيع لطالب').click();
    await dialog.getByRole('combobox').click();
    await page.getByRole('option').first().waitFor();
    return page.getByRole('option').allInnerTexts();
  };
  const bagsOffered = (await offers()).filter(text => text.includes('شنطة')).sort();
  expect(bagsOffered.join()).toMatch(/شنطة المركز · Main Branch.*شنطة المركز · مدينة نصر/s);
  await page.keyboard.press('Escape');
  await button('إلغاء').click();

  await page.getByTitle('الفرع', { exact: true }).click();
  await page.getByRole('menuitem', { name: 'مدينة نصر' }).click();
  const offered = await offers();
  expect(offered.filter(text => text.includes('شنطة'))).toHaveLength(1);
  expect(offered[0]).toContain('يوميات');
  await page.getByRole('option', { name: 'شنطة المركز' }).click();
  await button('تسجيل البيع').click();
  await page.getByRole('row', { name: 'إجمالي الإيرادات 200.00' }).waitFor();
  const left = (await api.inventory.listProducts()).filter(({ nameAr }) => nameAr === stock.nameAr);
  expect(new Map(left.map(({ id, currentStock }) => [id, currentStock]))).toEqual(
    new Map([
      [mainBag?.id, 5],
      [otherBag?.id, 4],
    ]),
  );
});

test('a renamed product says which sales change their name too, and Enter goes back', async () => {
  const names = { name: 'Physics', nameAr: 'فيزياء نوفمبر' };
  const { id: productId } = await api.inventory.createProduct({ ...names, trackStock: false });
  await open('/inventory');
  const rename = async (nameAr: string) => {
    await page.getByRole('searchbox').fill('Physics');
    await choose('تعديل');
    await dialog.getByLabel('الاسم (عربي)').fill(nameAr);
    await button('حفظ').click();
  };
  await rename('فيزياء أكتوبر'); // not sold yet
  await page.getByText('تم حفظ المنتج').waitFor();
  await api.inventory.sell({ productId, qty: 1 });
  await rename('فيزياء ديسمبر');
  const question = page.getByRole('alertdialog', { name: 'المبيعات القديمة هيتغيّر اسمها كمان' });
  await question.getByText(/فيزياء أكتوبر.*: 1، .*فيزياء ديسمبر/).waitFor();
  await page.keyboard.press('Enter');
  await question.waitFor({ state: 'detached' });
  expect(await api.inventory.getProduct(productId)).toMatchObject({ nameAr: 'فيزياء أكتوبر' });
  await button('حفظ').click();
  await question.getByRole('button', { name: 'حفظ' }).click();
  await dialog.waitFor({ state: 'detached' });
  expect(await api.inventory.getProduct(productId)).toMatchObject({ nameAr: 'فيزياء ديسمبر' });

  await choose('تعديل');
  await dialog.getByLabel('الاسم (إنجليزي)').fill('فيزياء ديسمبر'); // moves to the other field
  await dialog.getByLabel('الاسم (عربي)').fill('Physics');
  await button('حفظ').click();
  await dialog.waitFor({ state: 'detached' });
  expect(await api.inventory.getProduct(productId)).toMatchObject({ nameAr: 'Physics' });
});

test('the present fee is offered first, and says when the student has bought it', async () => {
  const { id: studentId } = await make.student();
  await api.inventory.createProduct({ nameAr: 'كيمياء أكتوبر', trackStock: false });
  const { id: productId } = await api.inventory.createProduct({ nameAr: 'كيمياء نوفمبر', trackStock: false });
  await api.inventory.createProduct({ nameAr: 'ملزمة كيمياء', currentStock: 5 });
  await api.inventory.sell({ productId, studentId, qty: 1, soldAt: '2026-01-05T10:00:00Z' });
  await open(`/students/${studentId}?tab=sales`);
  const sell = async () => {
    await button('بيع لطالب').click();
    await dialog.getByRole('combobox').press('Enter');
    await page.getByRole('option').first().waitFor();
    await page.keyboard.type('كيمياء');
    await page.keyboard.press('Enter');
  };
  await sell();
  await dialog.getByText(/اشتراه قبل كده: .Jan 05, 2026/).waitFor();
  await button('تسجيل البيع').click();
  await dialog.waitFor({ state: 'detached' });
  await sell();
  await dialog.getByText('اشتراه النهارده').waitFor();
});

test('a student’s sales are shown by pages, and their sum counts all', async () => {
  const { id: productId } = await api.inventory.createProduct({
    nameAr: 'حصة',
    price: 50,
    trackStock: false,
  });
  const { id: studentId } = await make.student();
  for (let day = 1; day <= 26; day++)
    await api.inventory.sell({ productId, studentId, qty: 1, soldAt: new Date(Date.UTC(2026, 0, day)) });
  await open(`/students/${studentId}?tab=sales`);
  const sold = page.getByRole('row', { name: 'حصة' });
  await expect.poll(() => sold.count()).toBe(25);
  await page.getByRole('row', { name: 'إجمالي الإيرادات 1300.00' }).waitFor();
  await page.getByRole('navigation').getByRole('button', { name: 'التالي' }).click();
  await sold.getByText('Jan 01, 2026').waitFor();
});
