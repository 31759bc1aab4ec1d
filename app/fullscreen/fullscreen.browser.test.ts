/*
 * Runs the full-screen view in a real browser: the ways out of it, the return to the page that led
 * there, zooming with two fingers and the movable hide button. The tests share one app, but each
 * starts with a newly opened photo. The first compares snapshots of classes, hidden flags and
 * inline styles, taken before and after, to find whatever a way out forgets to reset.
 */
import { beforeEach, expect, test } from 'vitest';
import { drag, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('fullscreen');
const { document } = app;
const { find, press, load, openPhoto } = inPage(app);
const { fullscreen } = await load<typeof import('../canvas/fullscreen.ts')>('/app/canvas/fullscreen.ts');
const { services } = await load<typeof import('../shell/services.ts')>('/app/shell/services.ts');

/** The state of every element that has one. */
const traces = () =>
  [...document.querySelectorAll<HTMLElement>('body, body *:not(li, li *, #keystoneView *)')]
    .map(({ tagName, id, className, hidden, style }) =>
      [id || tagName, [...String(className).split(' ')].sort().join(' '), hidden, style.cssText].join('|'),
    )
    .sort();

beforeEach(async () => {
  // Goes home before the photo is opened, so that the full screen or page of the test before
  // doesn't carry over.
  services.exitEditorToHome?.(false);
  await openPhoto(['wr', 'kr']);
});

/**
 * Uses highlight, pan, keystone and the hide button in turn and ends with the keystone view open
 * and the controls hidden, so that leaving has as much as possible to reset.
 */
function useEverything(): void {
  press('#startPerlerBtn');
  press('#perlerColorList .colour');
  press('#perlerColorList .colour');
  press('#panReset');
  press('#keystoneBtn');
  press('#keystoneDoneBtn');
  press('#perlerHideBtn');
  press('#keystoneBtn');
}

test('leaving the full screen restores the editor, and the way home leaves nothing behind', async () => {
  // Taken before the full screen is opened, as the state to which the exit has to return.
  const editing = traces();
  useEverything();
  expect(document.documentElement.dataset.systemBars).toBe('hidden');
  press('#perlerExitBtn');
  expect(document.documentElement.dataset.systemBars).toBe('shown');
  press('#startPerlerBtn');
  press('#perlerExitBtn');
  // The keystone state is cleared by its own call, so the comparison doesn't demand that from the
  // exit button.
  services.clearKeystoneState?.();
  expect(traces()).toEqual(editing);

  press('#backMainBtn');
  const home = traces();
  // Each step back takes off one layer, the innermost first: keystone view, full screen, editor.
  // The class has to be there before the step and gone after it, so a step that takes off two
  // layers fails too.
  const stepBack = () => {
    for (const left of ['keystone-calibrating', 'perler-mode', 'has-canvas']) {
      expect(document.body.className).toContain(left);
      app.__appHandleBack?.();
      expect(document.body.className).not.toContain(left);
    }
  };
  // Both ways start from the same used full screen and must end in the same home state: three
  // steps back, or one press on the home tab.
  for (const leave of [stepBack, () => press('[data-tab=home]')]) {
    services.openFullscreen?.();
    useEverything();
    leave();
    expect(traces()).toEqual(home);
  }
  // At home there is nothing left to step back from, and the handler returns false.
  expect(app.__appHandleBack?.()).toBe(false);
});

test('a creative page that led here is open again, without the editor', () => {
  const pages = { cf: 'calligraphyDialog', draw: 'drawPage', gh: 'ghPage' } as const;
  for (const [origin, id] of Object.entries(pages)) {
    services.exitEditorToHome?.(false);
    // Origin and body classes are set by hand, in place of the creative page that would lead here.
    // The gh page gets just the shared class.
    fullscreen.enteredFrom = origin as keyof typeof pages;
    document.body.classList.add('aux-ss');
    if (origin !== 'gh') document.body.classList.add(`aux-ss-${origin}`);
    services.openFullscreen?.();
    expect(getComputedStyle(find('#bottomTabBar')).display).toBe('none');
    press('#auxPanBtn');
    press('#auxBackBtn');
    expect(find(`#${id}`).className).toContain('active');
    expect(document.body.className).not.toMatch(/aux|perler|has-canvas|filter-mode/);
    expect(document.body.classList.contains('cf-open')).toBe(origin === 'cf');
    // Steps back from the reopened page before the next origin is tried.
    app.__appHandleBack?.();
  }
});

test('two fingers zoom the picture from where it is, within limits', () => {
  press('#startPerlerBtn');
  const canvas = find<HTMLCanvasElement>('#pixelCanvas');
  // The fingers lie at 0 and at the given distance on the same height, so only their distance
  // changes between events.
  const fingers = (type: string, distance: number) => {
    const touches = [0, distance].map(
      (clientX, identifier) => new app.Touch({ identifier, target: canvas, clientX, clientY: 300 }),
    );
    canvas.dispatchEvent(new app.TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  const fitted = canvas.getBoundingClientRect();
  fingers('touchstart', 50);
  // From 50 to 100 pixels apart doubles the width. The centre stays in the middle of the window
  // although the fingers are near its left edge.
  fingers('touchmove', 100);
  const zoomed = canvas.getBoundingClientRect();
  expect(zoomed.width).toBeCloseTo(fitted.width * 2);
  expect(zoomed.left + zoomed.width / 2).toBeCloseTo(app.innerWidth / 2);
  expect(find('#zoomIndicator').textContent).toBe('200%');
  // A fiftieth of the starting distance would shrink the picture further, but the scale stops at
  // 0.05 of the canvas's own width.
  fingers('touchmove', 1);
  expect(canvas.getBoundingClientRect().width).toBeCloseTo(canvas.width * 0.05);
  press('#perlerExitBtn');
});

test('the controls can be hidden, and the button that was dragged where they lie makes room for them', async () => {
  press('#startPerlerBtn');
  const button = find('#perlerHideBtn');
  const toolbar = find('#perlerToolbar');
  const { left, top } = toolbar.getBoundingClientRect();
  const middleOf = ({ x, y, width, height }: DOMRect): [number, number] => [x + width / 2, y + height / 2];
  button.click();
  expect(toolbar.checkVisibility()).toBe(false);
  const start = middleOf(button.getBoundingClientRect());
  // The first step of 9 pixels is past the 3 that still count as a press. The stroke ends 40
  // pixels right of and 20 below the toolbar's corner, where the toolbar will reappear.
  await drag(start, [start[0] - 9, start[1]], [left + 40, top + 20]);
  // Letting go after a drag must not count as a press, which would bring the controls back.
  expect(toolbar.checkVisibility()).toBe(false);
  const [x, y] = middleOf(button.getBoundingClientRect());
  // The button's middle follows the finger, give or take 2 pixels.
  expect(Math.hypot(x - left - 40, y - top - 20)).toBeLessThan(2);

  button.click();
  expect(toolbar.checkVisibility()).toBe(true);
  // The topmost element at the button's middle belongs to the button, so no panel covers it.
  expect(
    document.elementFromPoint(...middleOf(button.getBoundingClientRect()))?.closest('#perlerHideBtn'),
  ).toBe(button);
  const [moved, bar] = [button, toolbar].map((each) => each.getBoundingClientRect());
  // Wholly above or wholly below the toolbar; a place beside it wouldn't pass.
  expect(moved.bottom < bar.top || moved.top > bar.bottom).toBe(true);
  press('#perlerExitBtn');
});
