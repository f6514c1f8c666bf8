/*
 * Walks through the frame around the application's pages in a browser: first start, login, search,
 * navigation, permissions, and what the window says when a service, the database or the
 * application itself fails. Most tests sign in on the host directly and then open the shared page;
 * the others open a further window, which closes with the test. Before each test, the shared page
 * is moved away and the session is ended, in that order. The set-up resumes the database after
 * each test but leaves the answers set with `ground.control.answer`, so a test has to clear those
 * itself.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { PASSWORD } from '../local/sample/index.ts';
import { startScreens } from './support/centre.ts';
import { takePageErrors } from './support/failures.ts';

/**
 * Nobody is signed in at the beginning, because the tests need different users, and some go
 * through the login form themselves.
 */
const { ground, host, open, page: shared } = await startScreens({ user: null });
// Selecting from `tenants` stores one such student for every centre that exists at this point. The
// tests look for her with the search.
await ground.database.query(
  `insert into students (tenant_id, full_name, phone) select id, 'سلمى عادل منصور', '01001234567' from tenants`,
);
beforeEach(async () => {
  // An open window would notice the lost session, and sign out the next test's user.
  await shared.goto(`${host.origin}/theme.js`);
  await host.call('auth.signOut');
});

async function openWindow(path = '/') {
  await open(path);
  return shared;
}

/**
 * Closes the window's whole browser context at the end of the test, unlike the shared page, which
 * stays for the rest of the file.
 */
const openFurtherWindow: typeof ground.openWindow = async (...args) => {
  const page = await ground.openWindow(...args);
  onTestFinished(() => page.context().close());
  return page;
};

/**
 * With `exact`, a short name doesn't match a longer one: `إضافة` does not find the button `إضافة
 * ترم`.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const link = (page: Page, name: string) => page.getByRole('link', { name, exact: true });
const currentLink = (page: Page, name: string) => link(page, name).and(page.locator('[aria-current=page]'));
const field = (page: Page, name: string) => page.getByRole('textbox', { name });
const sees = (page: Page, text: string) => page.getByText(text, { exact: true }).waitFor();

/**
 * Sends the form without waiting for the outcome, so the caller has to wait for what it expects: a
 * page, or a message of refusal.
 */
async function signIn(page: Page, email: string, password = PASSWORD) {
  await field(page, 'البريد الإلكتروني').fill(email);
  // A password input has no `textbox` role, so `field` would not find it; its label does.
  await page.getByLabel('كلمة المرور', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
}

test('a new user finds the way from the first start to signing out', async () => {
  const page = await openFurtherWindow(host, { firstRun: true });
  await button(page, 'English').click();
  await sees(page, 'Welcome to Morvelo');
  await button(page, 'العربية').click();
  await button(page, 'فاتح').click();
  await button(page, 'يلا نبدأ').click();
  await signIn(page, 'owner@alpha.test');

  await link(page, 'لوحة التحكم').waitFor();
  await page.keyboard.press('Control+k');
  await page.keyboard.type('الاعدادات'); // without its hamza, as most people type it
  await page.getByRole('option', { name: 'الإعدادات' }).waitFor();
  // Selects the previous search text, so that the next typing replaces it instead of being added
  // to it.
  await page.keyboard.press('Control+a');
  await page.keyboard.type('سلمى');
  await page.getByRole('option', { name: /سلمى عادل منصور.*01001234567/ }).waitFor();
  await page.keyboard.press('Enter');
  await page.waitForURL(/#\/students\/[\w-]{36}(\?|$)/);
  await currentLink(page, 'الطلاب').waitFor();
  await page.locator('main:focus').waitFor(); // so that the Tab key continues in the page

  // The light theme was chosen at the first start, so one press must lead to the dark one.
  await button(page, 'تغيير المظهر').click();
  await page.locator('html.dark').waitFor();
  await page.getByTitle('تغيير اللغة').click();
  await sees(page, 'Education Platform');
  await button(page, 'Collapse sidebar').click();
  // `isVisible` below looks once and doesn't wait, so this line first makes sure that the sidebar
  // has collapsed.
  await button(page, 'Expand sidebar').waitFor();
  expect(await page.getByText('Education Platform').isVisible()).toBe(false);

  // The choice of English outlasts the reload, while the text that the collapsed sidebar had
  // hidden is shown again.
  await page.reload();
  await sees(page, 'Education Platform');
  await page.getByRole('button', { name: 'محمود عبد العزيز' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await sees(page, 'Welcome back');
  // The login on the screen doesn't prove that the session has ended, so the host is asked as
  // well.
  expect(await host.call('auth.getSession')).toEqual({ user: null });
});

test('the login tells what went wrong, and sends a reset link', async () => {
  const page = await openWindow();
  // Email, password and the message they lead to. The first attempt lacks the email, the second
  // has a wrong password.
  const refusals = [
    ['', PASSWORD, 'ادخل الإيميل وكلمة المرور'],
    ['owner@alpha.test', 'wrong', 'الإيميل أو كلمة المرور غير صحيحة.'],
  ] as const;
  for (const [email, password, message] of refusals) {
    await signIn(page, email, password);
    await sees(page, message);
  }
  // After a failed attempt, the password field has the focus again.
  const secret = page.getByLabel('كلمة المرور', { exact: true });
  await secret.and(page.locator(':focus:enabled')).waitFor();
  // Typed without a click or a fill, so the character is added to what is left in the field:
  // `wrong` becomes `wrong!`. The refused password was therefore kept, with the cursor at its end.
  await page.keyboard.type('!');
  expect(await secret.inputValue()).toBe('wrong!');

  // The account exists, but belongs to another centre than the one this host is set up for, and
  // the message has to say that rather than blame the password.
  await signIn(page, 'owner@beta.test');
  await sees(page, 'الحساب ده تابع لمؤسسة تانية غير المثبتة على الجهاز ده.');

  // The body is plain text, as a gateway might send it. The window must say that the answer was
  // not a proper one; null then brings the normal answers back.
  ground.control.answer('app-signin', { status: 502, body: 'Bad gateway' });
  await signIn(page, 'owner@alpha.test');
  await page.getByText('السيرفر ماردّش رد سليم').waitFor();
  ground.control.answer('app-signin', null);

  await button(page, 'نسيت كلمة المرور؟').click();
  // The spaces around the address must not reach the service: the request below carries it without
  // them.
  await page.keyboard.type(' owner@alpha.test ');
  await page.keyboard.press('Enter');
  await page.getByText('لو owner@alpha.test مطابق').waitFor();
  expect(ground.control.requests.at(-1)).toMatchObject({
    name: 'app-forgot-password',
    body: { email: 'owner@alpha.test', locale: 'ar' },
  });
  await button(page, 'رجوع لتسجيل الدخول').click();
  expect(await field(page, 'البريد الإلكتروني').inputValue()).toBe('owner@alpha.test');
});

test('a half-filled form is not lost unasked, and the search opens over it', async () => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow();
  const name = page.getByLabel('اسم الترم');
  const hasFocus = () => name.and(page.locator(':focus')).waitFor();
  const question = page.getByRole('alertdialog', { name: 'تخرج من غير حفظ؟' });
  // Puts the groups page into the history before the semesters page, so that going back stays
  // inside the application.
  await link(page, 'المجموعات').click();
  await page.goto(`${host.origin}/#/semesters`);
  await button(page, 'إضافة ترم').first().click();
  // The form is open but still empty, so leaving it asks no question and the address changes
  // directly.
  await page.goBack();
  await page.waitForURL(/#\/groups$/);
  await page.goForward();
  await button(page, 'إضافة ترم').first().click();
  await name.fill('ترم أول');

  await page.goBack();
  // The button that keeps the form has the focus, so a hasty Enter loses nothing. Afterwards, the
  // field has its text and the focus again.
  await question.getByRole('button', { name: 'كمّل كتابة' }).and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Enter');
  await hasFocus();
  expect(await name.inputValue()).toBe('ترم أول');

  // Opening and closing the search leaves the form as it was. The question comes when a result is
  // chosen that leads to another page.
  await page.keyboard.press('Control+k');
  await page.keyboard.type('سلمى');
  await page.getByRole('option', { name: /سلمى/ }).waitFor();
  await page.keyboard.press('Escape');
  await hasFocus();
  await page.keyboard.press('Control+k');
  await page.keyboard.type('الاعدادات');
  await page.getByRole('option', { name: 'الإعدادات' }).click();
  await question.getByRole('button', { name: 'اخرج من غير حفظ' }).click();
  await page.waitForURL(/#\/settings(\?|$)/);
  await name.waitFor({ state: 'detached' });
});

test('an expired session ends at the login, which says so', async () => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow();
  // The page has to be there before the session ends, or the login would appear for want of any
  // session, without the message about an expired one.
  await link(page, 'لوحة التحكم').waitFor();
  // Ended on the host, without a word to the window. It finds out with its next call, which the
  // search makes here.
  await host.call('auth.signOut');
  await page.keyboard.press('Control+k');
  await page.keyboard.type('سلمى');
  // Looks for the login's alert, since a toast says the same before the login is shown.
  await page.getByRole('alert').getByText('الجلسة انتهت. سجّل دخول تاني.').waitFor();
  expect(page.url()).toContain('#/login');
});

test('a computer that starts before the router signs its user in again, unless somebody has typed', async () => {
  const asked = () => ground.control.requests.filter(({ name }) => name === 'app-session').length;
  await host.signIn('owner@alpha.test');
  // Restarts the host while the session service answers 502. It returns when the service has been
  // asked again after the login appeared, so the repeated attempts are known to be under way.
  async function startWithoutRouter() {
    ground.control.answer('app-session', { status: 502 });
    await host.restart();
    const page = await openWindow();
    await field(page, 'البريد الإلكتروني').waitFor();
    const atStart = asked();
    await expect.poll(asked).toBeGreaterThan(atStart);
    return page;
  }

  const page = await startWithoutRouter();
  // The service answers again, and the next attempt must sign the user in without anything being
  // pressed.
  ground.control.answer('app-session', null);
  await link(page, 'لوحة التحكم').waitFor();

  // The returned page isn't needed, because both starts use the shared one.
  await startWithoutRouter();
  const email = field(page, 'البريد الإلكتروني');
  await email.fill('فثشؤاثق'); // “teacher” on an Arabic keyboard
  ground.control.answer('app-session', null);
  // Waits until the host can restore the owner's session. The window must stay at the login all
  // the same, since somebody has typed there; if it moved on, the field used below would be gone.
  await expect.poll(() => host.call('auth.restoreSession')).toMatchObject({ user: { role: 'super_admin' } });
  await email.fill('');
  await signIn(page, 'teacher@alpha.test');
  await link(page, 'الجدول').waitFor();
  // The login that was typed wins over the session that could be restored.
  expect(await host.call('auth.getSession')).toMatchObject({ user: { email: 'teacher@alpha.test' } });
});

/** As when the user comes back to a window that was left open. */
const comeBack = (page: Page) => page.evaluate(() => window.dispatchEvent(new Event('focus')));

test('a disabled user is signed out in a window that was left open', async () => {
  // Writes to the table directly, so the open window isn't told and has to find out for itself.
  const setActive = async (isActive: boolean) => {
    await ground.database.query(`update "user" set is_active = $1 where email = 'teacher@alpha.test'`, [
      isActive,
    ]);
  };
  await host.signIn('teacher@alpha.test');
  const page = await openWindow();
  await link(page, 'الجدول').waitFor();

  // If the check fails, the user stays signed in.
  ground.database.cut();
  // The listener is set up before the event is sent, since the message could otherwise come before
  // anybody listens. It is awaited afterwards.
  const failure = page.waitForEvent('console', message => message.text().includes('Authz init failed'));
  await comeBack(page);
  await failure;
  ground.database.resume();
  expect(await host.call('auth.getSession')).toMatchObject({ user: { email: 'teacher@alpha.test' } });

  await setActive(false);
  // Later tests sign in as the same teacher, so the account has to be active again even if this
  // one fails.
  onTestFinished(() => setActive(true));
  await comeBack(page);
  await button(page, 'تسجيل الدخول').waitFor();
  expect(await host.call('auth.getSession')).toEqual({ user: null });
});

async function setVertical(vertical: string) {
  await ground.database.query(`update tenants set vertical = $1 where name = 'Alpha'`, [vertical]);
}

test("a window follows the centre's change of wording", async () => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow('/semesters');
  await link(page, 'المدرسين').waitFor();
  await setVertical('academic');
  onTestFinished(() => setVertical('school'));
  // The wording was changed in the database alone, so the window learns of it when another page is
  // opened: `المدرسين` becomes `الدكاترة`.
  await link(page, 'الطلاب').click();
  await link(page, 'الدكاترة').waitFor();
});

test('a user sees and reaches only what his permissions allow', async () => {
  await host.signIn('teacher@alpha.test');
  const page = await openWindow();
  await link(page, 'الجدول').waitFor();
  // `count` doesn't wait. Without the wait for the schedule link above, a sidebar that is still
  // empty would pass too.
  expect(await link(page, 'المستخدمين').count()).toBe(0);

  // A page without permission and an address that doesn't exist both lead to the start page. The
  // permitted page in between shows that typed addresses do work, and it changes the address, so
  // that the last wait can't be met by the redirect before it.
  await page.goto(`${host.origin}/#/users`);
  await page.waitForURL(/#\/$/);
  await page.goto(`${host.origin}/#/schedule`);
  await currentLink(page, 'الجدول').waitFor();
  await page.goto(`${host.origin}/#/no/such/page`);
  await page.waitForURL(/#\/$/);
});

// The number is the most pages that may be present at one moment: 2 while the old one fades out
// above the new one, 1 if they are swapped at once.
test.each([
  ['fades out above the next one', 'no-preference', 2],
  ['goes at once where motion is not wanted', 'reduce', 1],
] as const)('the page that is left %s', async (_, reducedMotion, pagesAtOnce) => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow();
  await page.emulateMedia({ reducedMotion });
  const pages = page.locator('main');
  // Notes the number of children after each batch of changes, so a removal and an insertion in one
  // go count as one page. Polling from here could miss the short overlap. The handle keeps the
  // array in the browser, where it goes on filling until it is read at the end.
  const seen = await pages.evaluateHandle(({ parentElement }) => {
    const area = parentElement as HTMLElement;
    const counts: number[] = [];
    new MutationObserver(() => counts.push(area.childElementCount)).observe(area, { childList: true });
    return counts;
  });

  await link(page, 'المجموعات').click();
  // The counts are read when the old page is gone, so that the whole change has been recorded.
  await expect.poll(() => pages.locator('h1').allInnerTexts()).toEqual(['المجموعات']);
  await expect.poll(() => pages.count()).toBe(1);
  expect(Math.max(...(await seen.jsonValue()))).toBe(pagesAtOnce);
});

test('without the database, opening the same page again says how old its data are', async () => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow('/groups');
  await sees(page, 'لسه مفيش مجموعات');
  ground.database.pause(); // the connection stays open, but nothing arrives
  onTestFinished(ground.database.resume);
  const notice = page.getByText(/بطيء جدًا من \u2068\d\d:\d\d/);
  // Leaves the groups page and returns to it, so each poll opens it anew until the notice appears.
  const lookAround = async () => {
    for (const entry of ['الطلاب', 'المجموعات']) await link(page, entry).click();
    return notice.count();
  };
  await expect.poll(lookAround).toBeGreaterThan(0); // even if the user doesn't wait, and some calls need no database

  // Holds the element itself, since the locator would find its successor just as well.
  // `isConnected` then tells whether this very notice has been taken away.
  const first = await notice.first().elementHandle(); // an earlier one may still be fading out
  for (let presses = 0; presses < 2; presses++) await link(page, 'المجموعات').click();
  await expect.poll(() => first?.evaluate(({ isConnected }) => isConnected)).toBe(false);
  await expect.poll(() => notice.count()).toBe(1); // shown again, and it stays
});

test('if only the reload after a save fails, there is no error, and the list reloads when the connection is back', async () => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow('/academic-structure?subTab=grades');
  onTestFinished(ground.database.resume);
  const grade = page.getByRole('listitem').getByText('تانية');
  await page.getByRole('main').getByRole('textbox').fill('تانية');
  // The pattern matches the query that reads the list, not the insert before it. The grade is
  // therefore stored, and the connection fails at the reload and stays bad until `resume`.
  ground.database.breakAt({ at: /select .*from "grades".* order by/, loses: 'message', forGood: true });
  await button(page, 'إضافة').click();
  await page.getByText(/بطيء جدًا من/).waitFor();
  // The save itself worked, so no connection error may be shown, although the new grade is not in
  // the list yet.
  expect([await grade.count(), await page.getByText('خطأ في الاتصال').count()]).toEqual([0, 0]);
  ground.database.resume();
  await grade.waitFor();
});

test('after a save without an answer, the list says how old it is, and reloads when the connection is back', async () => {
  await host.signIn('owner@alpha.test');
  const page = await openWindow('/academic-structure?subTab=grades');
  onTestFinished(ground.database.resume);
  // Here the insert reaches the database and its answer is lost. The window can't tell that from a
  // lost insert, so it says that the grade may have been stored. The reload after `resume` shows
  // that it was.
  ground.database.breakAt({ at: /insert into "grades"/, loses: 'answer', forGood: true });
  await page.getByRole('main').getByRole('textbox').fill('أولى');
  await button(page, 'إضافة').click();
  await page.getByText('وممكن يكون اتحفظ فعلاً').waitFor();
  const outdated = page.getByText(/بطيء جدًا من \u2068\d\d:\d\d/);
  await outdated.waitFor();
  ground.database.resume();
  await page.getByRole('listitem').getByText('أولى').waitFor();
  await outdated.waitFor({ state: 'detached' });
});

test('a database that takes no changes is named, and no lost connection', async () => {
  const { query } = ground.database;
  // Raises the error of a read-only database, code 25006, for inserts into `grades` alone, so that
  // signing in and reading still work.
  await query(`create function refuse_changes() returns trigger language plpgsql as $$ begin
      raise exception 'cannot execute INSERT in a read-only transaction' using errcode = '25006';
    end $$;
    create trigger only_reads before insert on grades execute function refuse_changes()`);
  await host.signIn('owner@alpha.test');
  const page = await openWindow('/academic-structure?subTab=grades');
  await page.getByRole('main').getByRole('textbox').fill('تالتة');
  await button(page, 'إضافة').click();
  await page.getByText('قاعدة البيانات مش بتحفظ حاجة دلوقتي').waitFor();
  expect(await page.getByText(/بطيء جدًا من/).count()).toBe(0);
  await query('drop trigger only_reads on grades');
  // Nothing is typed again: the form must have kept the refused entry, so that pressing the same
  // button stores it.
  await button(page, 'إضافة').click();
  await page.getByRole('listitem').getByText('تالتة').waitFor();
});

test("a page whose code can't be loaded says so, and the others open", async () => {
  await host.signIn('owner@alpha.test');
  // The shared page could still have the script from an earlier test in its cache, and the blocked
  // request would then prove nothing.
  const page = await openFurtherWindow(host);
  await page.route(/StudentsPage/, route => route.abort());
  await link(page, 'الطلاب').click();
  await page.getByRole('main').getByRole('button', { name: 'تحديث' }).waitFor();
  expect(takePageErrors().join()).toContain('StudentsPage');
  await link(page, 'المجموعات').click();
  await sees(page, 'لسه مفيش مجموعات');
});

test('the owner of a new centre creates his account', async () => {
  // This centre has the email address of an owner, but no account yet. The host is tied to it by
  // `TENANT_ID`, and so offers to create the account.
  const [centre] = await ground.database.query(
    `insert into tenants (name, slug, owner_email) values ('سنتر النور', 'el-nour', 'owner@el-nour.test') returning id`,
  );
  const fresh = await ground.startHost({ env: { TENANT_ID: centre.id } });
  const page = await openFurtherWindow(fresh);
  await sees(page, 'سنتر النور');
  expect(await page.getByLabel('الإيميل').inputValue()).toBe('owner@el-nour.test');

  // Each round fills in one more field and sends the form, and the message names what is wrong
  // next: with the name alone, the password is too short; with the password, its repetition
  // doesn't match.
  const entries = [
    ['اسمك', 'منى عادل', 'كلمة السر لازم تكون 8 حروف على الأقل'],
    ['كلمة السر', PASSWORD, 'كلمتا السر غير متطابقتين'],
  ] as const;
  for (const [label, text, missing] of entries) {
    await page.getByLabel(label, { exact: true }).fill(text);
    await page.keyboard.press('Enter');
    await sees(page, missing);
  }
  const call = 'app-create-first-admin';
  // Passes the first request on to the real service and then reports 504. The answer has to be
  // cleared before the `fetch`, or the forwarded request would come back to this function.
  ground.control.answer(call, async body => {
    ground.control.answer(call, null);
    await fetch(`${ground.control.url}/api/public/${call}`, { method: 'POST', body: JSON.stringify(body) });
    return { status: 504 }; // the account was created, but the answer is lost
  });
  await page.getByLabel('تأكيد كلمة السر').fill(PASSWORD);
  await page.keyboard.press('Enter');
  // The button with the owner's name shows that he got in, although the window was told that the
  // request had failed.
  await page.getByRole('button', { name: 'منى عادل' }).waitFor();
});

test('the window says when the application behind it is gone', async () => {
  // A host of its own, because stopping the shared one would take it away from the other tests.
  // The login must have loaded before the stop, since this host serves the page.
  const lone = await ground.startHost();
  const page = await openFurtherWindow(lone);
  await button(page, 'تسجيل الدخول').waitFor();
  await lone.stop();
  await signIn(page, 'owner@alpha.test');
  await sees(page, 'خطأ في الاتصال. حاول مرة أخرى.');
});
