/*
 * Works the beading page with presses and touches, then reads the outcome from its texts, its
 * canvas pixels and the live state of its own modules. One page serves the whole file: before each
 * test the storage is emptied and a small known pattern opened anew, while spies and swapped
 * services live on unless a test puts them back. Long waits are skipped by picking a timer's
 * callback out of the spied calls by its delay and calling it by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { afterDrawing } from '../shell/pace.ts';
import { eventually, inPage, openApp, touch } from '../shell/testing.ts';

const app = await openApp('beading');
const { find, press, load } = inPage(app);
const text = (selector: string) => find(selector).textContent?.trim();
/**
 * The spy lets the calls through and remembers them, so a test can find a timer by its delay. It
 * must stand before the guide is opened, or the first timers would be missed.
 */
const timers = vi.spyOn(app, 'setTimeout');
const { editor } = await load<typeof import('../canvas/state.ts')>('/app/canvas/state.ts');
const { services } = await load<typeof import('../shell/services.ts')>('/app/shell/services.ts');
const session = await load<typeof import('./session.ts')>('/app/beading/session.ts');
const { beadingRun } = await load<typeof import('../canvas/beading-run.ts')>('/app/canvas/beading-run.ts');

/** Ten rows of ten beads: five of A, three of B, two of C. */
function openGuide(): void {
  // The letters are hex digits themselves, so A gives the valid colour #AAAAAA. All ten rows are
  // this one array, which makes 50 beads of A, 30 of B and 20 of C.
  const row = [...'AAAAABBBCC'].map((letter) => ({ name: letter, hex: `#${letter.repeat(6)}` }));
  editor.currentPixelData = {
    pixelColors: Array(10).fill(row),
    colorMap: new Map(),
    cols: 10,
    rows: 10,
    cellSize: 14,
  };
  services.openBeadingPage?.();
}

/** Where a cell of the pattern lies on the screen. */
function cell(x: number, y: number): [number, number] {
  // The half aims at the middle of the cell. The result holds for the present pan and scale only,
  // so it has to be asked for again after the board has moved.
  const { left, top } = find('#bdCanvas').getBoundingClientRect();
  const { panX, panY, scale, firstColumn, firstRow } = session.guideState;
  return [left + panX + (firstColumn + x + 0.5) * scale, top + panY + (firstRow + y + 0.5) * scale];
}

/**
 * Ticks are kept as row × 10 + column in this pattern. Without the comparison they would be sorted
 * as text, with 12 before 2.
 */
const marks = () => [...session.guideState.mark.set].sort((a, b) => a - b);
/**
 * Row 1 ticks single beads, row 2 one colour as far as it is in view, and row 3 a box.
 */
const chooseMarking = (row: number) => {
  press('#bdMarkBtn');
  press(`#bdSheetMark .row:nth-child(${row})`);
};

beforeEach(async () => {
  localStorage.clear();
  openGuide();
  // The scale stays at 1 until the board has been fitted to its surface; touches aimed before that
  // would miss their cells.
  await eventually(() => expect(session.guideState.fitScale).toBeGreaterThan(1));
});

test('the colours are beaded one after the other, in the order that the user gives them', () => {
  // With all colours lit a step counts from A, so the first press lands on B. The next two pass C
  // and wrap round to A, and finishing A leaves B as the first undone colour with 50 of 100 beads
  // behind.
  press('#bdNextColor');
  expect(text('#bdCode')).toBe('B');
  press('#bdNextColor');
  press('#bdNextColor');
  press('#bdDone');
  expect([text('#bdCode'), text('#bdProgF')]).toEqual(['B', '50%']);

  press('#bdSwatchBtn');
  expect(text('#bdProg')).toBe('50% · 50/100');
  press('.hues li:nth-child(3) [aria-label=上移]');
  // This takes the mark off A again, which is why A comes up once B is finished, although C now
  // stands before B in the list.
  press('.hues li:nth-child(1) .tickbox');
  expect([...app.document.querySelectorAll('.hues b')].map((code) => code.textContent)).toEqual([
    'A',
    'C',
    'B',
  ]);
  press('#bdB1Close');
  press('#bdDone');
  expect(text('#bdCode')).toBe('A');
  press('#bdDone');
  press('#bdDone');
  expect([text('#bdCode'), text('#bdDone')]).toEqual(['全部', '结束拼豆']);
  // 725 seconds are 12 × 60 + 5, which the summary shows as 12:05.
  session.guideState.timer.seconds = 725;
  press('#bdDone');
  expect(text('#bdSumText')).toBe('共 3 色 · 100 颗 · 用时 12:05 · 0 处标记');
});

test('fingers tick single beads, boxes, and one colour as far as it can be seen', async () => {
  chooseMarking(1);
  const { panX } = session.guideState;
  const [x, y] = cell(2, 1);
  // Six pixels are within the ten that a tap may stray, so this still ticks column 2 of row 1,
  // cell 12.
  await touch([[x, y]], [[x + 6, y]]);
  expect(session.guideState.panX).toBe(panX); // a trembling finger leaves the board where it is
  // The second tap takes away the tick that the first one set, so cell 13 is not among the marks.
  await touch([cell(3, 1)]);
  await touch([cell(3, 1)]);
  session.guideState.compare = true;
  await touch([cell(4, 1)]); // unseen under the source picture
  session.guideState.compare = false;
  expect(marks()).toEqual([12]);

  chooseMarking(3);
  // The finger ends far outside the pattern, and the box stops at the nearest cell, 9, 9. Its four
  // cells join the earlier tick instead of replacing it.
  await touch([cell(8, 8)], [cell(9, 9)], [cell(20, 20)]);
  expect(marks()).toEqual([12, 88, 89, 98, 99]);

  session.guideState.mark.set.clear();
  chooseMarking(2);
  const { left, right } = find('#bdCanvas').getBoundingClientRect();
  // The left edge now cuts through column 3. All three columns of B remain in view, so a tap on
  // one B ticks 3 × 10 beads.
  session.guideState.panX -= cell(3, 0)[0] - left;
  await touch([cell(5, 4)]);
  expect(marks()).toHaveLength(30);
  session.guideState.mark.set.clear();
  // Now the right edge runs through the middle of column 6. A cell seen by half still counts, so
  // columns 5 and 6 give 20 ticks and column 7 none.
  session.guideState.panX += right - cell(6, 0)[0];
  await touch([cell(5, 4)]);
  expect(marks()).toHaveLength(20);

  vi.spyOn(app, 'confirm').mockReturnValue(true);
  press('#bdMoreBtn');
  press('#bdSheetMore .row:nth-child(3)'); // start over
  expect(marks()).toEqual([]);
});

test('two fingers zoom the board within limits, also while it is locked for one', async () => {
  press('#bdMoreBtn');
  press('#bdMoreLock');
  const { fitScale, panX } = session.guideState;
  // One finger drags over several cells, far enough to move an unlocked board.
  await touch([cell(2, 2)], [cell(6, 2)], [cell(8, 2)]);
  expect(session.guideState.panX).toBe(panX);

  const [x, y] = cell(5, 5);
  // The fingers go from 40 to 80 pixels apart about an unmoved middle, so the scale doubles and
  // the cell under that middle stays in place.
  await touch(
    [
      [x - 20, y],
      [x + 20, y],
    ],
    [
      [x - 40, y],
      [x + 40, y],
    ],
  );
  expect(session.guideState.scale / fitScale).toBeCloseTo(2, 1);
  expect(cell(5, 5)[0]).toBeCloseTo(x, 0);
  // Each round asks for 18 times the scale, from 10 to 180 pixels, and is held at 16 times the
  // fitted one.
  for (let again = 0; again < 4; again++) {
    await touch(
      [
        [x - 5, y],
        [x + 5, y],
      ],
      [
        [x - 90, y],
        [x + 90, y],
      ],
    );
  }
  expect(session.guideState.scale / fitScale).toBeCloseTo(16);
});

test('lines, blocks and the source picture are shown when they are wanted', async () => {
  const shown = () => find<HTMLCanvasElement>('#bdCanvas').toDataURL();
  const pressed = async (selector: string) => {
    press(selector);
    // Waits through two drawings in a row before the pixels are read, so that a redraw put off by
    // the press is in the picture.
    await new Promise((resolve) => afterDrawing(() => afterDrawing(() => resolve(null))));
    return shown();
  };
  const plain = await pressed('#bdGuideBtn');
  const red = await pressed('#bdGuideOn');
  const blue = await pressed('#bdSheetGuide .dots button:nth-child(2)');
  // Switching the lines on and changing their colour must each alter the picture, and switching
  // them off must bring back the very same pixels.
  expect([plain === red, red === blue, (await pressed('#bdGuideOn')) === plain]).toEqual([
    false,
    false,
    true,
  ]);

  press('#bdGuideClose');
  press('#bdBlockBtn');
  const blocks = await pressed('#bdBlockOn');
  const picked = await pressed('#bdBlockMore .option');
  const done = await pressed('#bdBlockMore .btn');
  // A set drops equal pictures, so a size of 4 proves that all four states look different.
  expect(new Set([plain, blocks, picked, done]).size).toBe(4);
  expect([...session.guideState.block.done]).toEqual([0]);
  expect((await pressed('#bdBlockOn')) === plain).toBe(true);

  // Without a source picture the board would go on drawing the pattern even with comparing
  // switched on.
  editor.sourceImage = document.createElement('canvas');
  expect((await pressed('#bdCmpBtn')) === plain).toBe(false);
  expect((await pressed('#bdCmpBtn')) === plain).toBe(true);
});

test('the back key closes what lies on top and then leads back to the photo page', () => {
  const reopened = vi.fn();
  services.reopenPhotoPage = reopened;
  beadingRun.isFromPhoto = true;
  press('#bdMoreBtn');
  press('#bdSheetMore .row:nth-child(6)');
  expect(find('#bdSettingsPage').className).toContain('active');
  press('#bdMarkBtn');
  const isOpen = () =>
    ['bdSettingsPage', 'bdMask', 'bdPage'].filter((id) => find(`#${id}`).className.includes('active'));
  expect(isOpen()).toHaveLength(3);
  // Each entry holds what is still open after one more step back: the settings page goes first,
  // then the sheet's mask, and last the guide itself.
  for (const left of [['bdMask', 'bdPage'], ['bdPage'], []]) {
    expect(app.__appHandleBack?.()).toBe(true);
    expect(isOpen()).toEqual(left);
  }
  expect(reopened).toHaveBeenCalledOnce();
  expect(beadingRun.isFromPhoto).toBe(false);
});

test('after the set time of work the guide asks to rest the eyes, and again after the next', () => {
  const alert = vi.spyOn(app, 'alert').mockImplementation(() => {});
  // Both values are out of range, and one is a string: 500 minutes come out as 120, and −5 seconds
  // as 1. The guide is opened again below because the first opening found no settings.
  localStorage.setItem('bd_settings', '{"eyeWorkMin":"500","eyeRestSec":-5}');
  openGuide();
  const reminders = () => timers.mock.calls.filter(([, delay]) => delay === 120 * 60_000);
  expect(reminders()).toHaveLength(1);
  // Calling the callback stands in for two hours of waiting; it must also set the timer for the
  // next stretch.
  (reminders()[0][0] as () => void)();
  expect(alert).toHaveBeenCalledWith('已连续拼豆 120 分钟，请休息 1 秒，眺望远方放松眼睛～');
  expect(reminders()).toHaveLength(2);
});

test('ticks and finished colours are saved while the guide is open, and a phone without room says so once', async () => {
  const { saveBeadingState } = services;
  const save = vi.fn(() => true);
  services.saveBeadingState = save;
  chooseMarking(1);
  await touch([cell(4, 2)]);
  const [saveTicks] = timers.mock.calls.findLast(([, delay]) => delay === 60_000) ?? [];
  (saveTicks as () => void)();
  await eventually(() => expect(save).toHaveBeenCalledTimes(1));

  // False stands for a phone without room. Finishing B tries to save and fails, and finishing A
  // right after must not try again.
  save.mockReturnValue(false);
  press('#bdNextColor');
  press('#bdDone');
  await eventually(() => expect(save).toHaveBeenCalledTimes(2));
  press('#bdDone');
  await new Promise((resolve) => afterDrawing(() => afterDrawing(() => resolve(null))));
  expect(save).toHaveBeenCalledTimes(2);

  app.document.dispatchEvent(new Event('visibilitychange')); // back from where room was made
  press('#bdDone');
  await eventually(() => expect(save).toHaveBeenCalledTimes(3));

  openGuide();
  press('#bdDone'); // takes up the first colour
  press('#bdDone');
  await eventually(() => expect(save).toHaveBeenCalledTimes(4));
  // Puts the real saving back, which the reload in the next test depends on.
  Object.assign(services, { saveBeadingState });
});

test('a page reloaded in the middle of the work loses no tick', async () => {
  chooseMarking(1);
  await touch([cell(4, 2)]);
  const reloaded = new Promise((resolve) =>
    app.frameElement?.addEventListener('load', resolve, { once: true }),
  );
  // The reload replaces the page's modules, so the session loaded at the top of the file is stale
  // from here on. A test added after this one would have to load its modules anew.
  app.location.reload();
  await reloaded;
  await eventually(() => press('#myDrawingsGrid .work'));
  const { guideState } = await eventually(async () => {
    expect(find('#bdPage').className).toContain('active');
    return load<typeof import('./session.ts')>('/app/beading/session.ts');
  });
  expect([...guideState.mark.set]).toEqual([24]);
});
