/*
 * Drives the depot in a running app through its buttons and fields, and checks toasts, open layers
 * and the stock list. The app is opened once for all tests, so they share its storage and depend
 * on their order: the stock that one test leaves is where the next begins. Only the toasts are
 * cleared in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { drag, eventually, hold, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('depot');
const { find, press, load, openPhoto } = inPage(app);
const { services } = await load<typeof import('../shell/services.ts')>('/app/shell/services.ts');
const { addStock } = await load<typeof import('./store.ts')>('/app/depot/store.ts');

const findAll = (selector: string) => [...app.document.querySelectorAll<HTMLElement>(selector)];
const back = () => app.__appHandleBack?.();
/**
 * Ids come in document order, not in order of opening; the last one is taken as the topmost layer.
 */
const open = () =>
  findAll('.page, .mask').flatMap(({ id, classList }) => (classList.contains('active') ? id : []));
const told = () => findAll('.toast').at(-1)?.textContent;
/** Presses the button with this text on the topmost page or sheet. */
function pressText(text: string, page = open().at(-1)): void {
  const button = findAll(`#${page} button`).find((each) => each.textContent?.trim() === text);
  if (!button) throw new Error(`no ${text} on ${page}`);
  button.click();
}
/**
 * A value set by script fires no input event, and the form takes its text from that event alone.
 */
const type = (selector: string, text: string) => {
  const field = find<HTMLInputElement>(selector);
  field.value = text;
  field.dispatchEvent(new Event('input'));
};
/**
 * Keeps the code and the numbers of each row, minus sign included, and drops the words: "A1 28".
 */
const stock = () =>
  findAll('#btStock .row').map((row) => row.textContent?.match(/[A-Z]+\d+|-?\d+/g)?.join(' '));

function bookPasted(text: string): void {
  pressText('手动');
  type('.page.active textarea', text);
  pressText('解析');
  pressText('填入列表');
}

// told() reads the last toast, so one left by an earlier test could pass for a new one.
beforeEach(() => {
  for (const toast of findAll('.toast')) toast.remove();
});

test('what is pasted is booked once, however often it is confirmed', async () => {
  press('[data-tab=depot]');
  expect(find('#btStock').textContent).toContain('当前仓库没有库存');
  press('#btInBtn');
  bookPasted('A1 10g B9 20g');
  pressText('确认入库');
  expect(told()).toBe('已入库');
  // The page must still be open here, or the button would not be found. The second press may add
  // nothing: 10 g and 20 g at 2.8 beads a gram stay 28 and 56.
  pressText('确认入库');
  await eventually(() => expect(open()).toEqual(['btPage']));
  expect(stock()).toEqual(['A1 28', 'B9 56']);

  press('#btOutBtn');
  bookPasted('A1 30');
  // 30 against 28 on hand asks first. Going on books all 30 and leaves -2, and the further press
  // must not book them again.
  pressText('确认出库');
  expect(find('#btConfirmMask').textContent).toContain('有 1 项缺口（如 A1：需 30 / 在手 28）');
  pressText('继续出库');
  pressText('确认出库');
  await eventually(() => expect(open()).toEqual(['btPage']));
  expect(stock()).toEqual(['A1 -2', 'B9 56']);
});

test('a full storage is told, and what was typed stays, also when the page is left', () => {
  // The spy goes on the Storage class of the app's own window, since that is the one the app
  // writes through.
  const full = vi.spyOn(app.Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  press('#btInBtn');
  bookPasted('A1 5');
  pressText('确认入库');
  expect([told(), open()]).toEqual(['入库失败', ['btPage', 'btInPage']]);
  full.mockRestore();
  back();
  press('#btInBtn');
  // Nothing was typed again, so what is booked now is the form that was kept: -2 + 5 = 3.
  pressText('确认入库');
  expect(told()).toBe('已入库');
  back();
  expect(stock()).toEqual(['A1 3', 'B9 56']);
});

test('a number that was typed and given up is not there when the sheet opens again', () => {
  const edit = () => {
    press('#btStock .more');
    pressText('调整库存');
    return find<HTMLInputElement>('#btEditQty');
  };
  edit().value = '99';
  back();
  // The 99 was never confirmed, so the sheet has to show the stock of 3 again.
  expect(edit().value).toBe('3');
  back();
});

test('beads are booked row by row; those on their way count later, and a colour can go again', async () => {
  // Works on the last row, so a new row must be added before the next pick. The series count from
  // 0: 1 leads to B1, 2 to C1.
  const pickFirstOf = (series: number) => {
    findAll('#btInPage .booking-row .pick').at(-1)?.click();
    findAll('#btPickerMask .row')[series].click();
    press('#btPickerMask .swatches button');
  };
  press('#btInBtn');
  pickFirstOf(1);
  pressText('+500');
  pressText('+ 添加一行');
  pickFirstOf(2);
  findAll('#btInPage .booking-row [aria-label=加]')[1].click();
  // Index 1 is the second row. Its chip turns to on its way, so the one C1 is listed with 0 on
  // hand.
  findAll('#btInPage .booking-row [aria-pressed]')[1].click();
  pressText('确认入库');
  await eventually(() => expect(open()).toEqual(['btPage']));
  expect(stock()).toEqual(['A1 3', 'B1 500', 'B9 56', 'C1 0']);

  for (const code of ['B1', 'C1']) {
    press(`[aria-label="${code} 更多"]`);
    pressText('删除该色');
    // The last button of the sheet is the one that confirms.
    findAll('#btConfirmMask button').at(-1)?.click();
  }
  expect(stock()).toEqual(['A1 3', 'B9 56']);
});

test('a finger that rests on a warehouse opens its menu, one that moves scrolls', async () => {
  const { left, top } = find('.warehouse').getBoundingClientRect();
  // A move of 20 px has to count as scrolling and open no menu.
  await drag([left + 40, top + 20], [left + 20, top + 20]);
  expect(open()).toEqual(['btPage']);
  const menu = ['btPage', 'btActMask'];
  await hold([left + 40, top + 20], () => eventually(() => expect(open()).toEqual(menu)));
  await new Promise((resolve) => app.setTimeout(resolve, 100)); // a click would follow the finger
  expect(open()).toEqual(menu);
  pressText('删除当前仓库');
  expect(told()).toBe('至少保留一个仓库');
});

test('the plan leads from a photo to its beads, with one colour replaced and the rest to buy', async () => {
  addStock(['H7', 'H2'].map((code) => ({ id: `mard-${code}`, qty: 300, delivered: true })));
  services.openPhotoPage?.();
  // 32 rows with 8 cells of each colour make 256 beads a colour. The 300 black H7 cover theirs, so
  // three colours are missing.
  await openPhoto(Array(32).fill('rrrrrrrrkkkkkkkkwwwwwwwwyyyyyyyy'));
  press('#phCalcBtn');
  // Only rows with a gap carry a replace button, so :has(.btn) picks out the missing colours.
  const missing = () => [
    find('#bcState').textContent,
    ...findAll('#bcPlan .line:has(.btn) b').map((code) => code.textContent),
  ];
  expect(missing()).toEqual(['缺 3 色', 'A5', 'A14', 'T1']);

  // The first child is the table head, so the fourth is the third colour, T1. Going back must
  // close the sheet and leave the plan open.
  press('#bcPlan .line:nth-child(4) .btn');
  expect([back(), open()]).toEqual([true, ['btPage', 'bcPage']]);
  press('#bcPlan .line:nth-child(4) .btn');
  press('#bcReplaceMask .line .btn');
  expect(told()).toBe('已替换 256 颗为 H2');
  expect(missing()).toEqual(['缺 2 色', 'A5', 'A14']);
  // Loops over the characters of the string, which makes 12 presses. They must count as one: 2
  // colours × 256 are the 512 beads asked for below.
  for (const _ of 'a double tap') press('.advice .btn');
  expect(told()).toBe('已记入 2 色，可在豆仓查看');

  pressText('52钉迷你');
  press('#bcStart');
  expect(open()).toContain('bdPage');
  back();
  expect(find('#phColorList').textContent).toContain('H2');
  press('[data-tab=depot]');
  press('.buy');
  expect(find('#btRpMask').textContent).toContain('共 2 色 · 需补 512 粒');
  // The depot lies over the photo page, which waits under it.
  expect([back(), back(), open()]).toEqual([true, true, ['photoPage']]);
});
