/*
 * These tests drive the running app in a browser: they press its buttons, fill in its controls and
 * read pixels back from the canvas. One opened app serves them all, so `beforeEach` leaves the
 * editor before each test. Much of the app answers later, so such results are awaited with
 * `eventually`, while a plain `expect` marks what must hold at once. Saved drawings are opened
 * again through `restoreDrawing` to show that nothing was lost on the way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { drawnPicture, eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('creative');
const { find, press, load } = inPage(app);
const { document } = app;
const { editor } = await load<typeof import('../canvas/state.ts')>('/app/canvas/state.ts');
const { services } = await load<typeof import('../shell/services.ts')>('/app/shell/services.ts');
const store = await load<typeof import('../drawings/store.ts')>('/app/drawings/store.ts');
const { restoreDrawing } = await load<typeof import('../drawings/restore.ts')>('/app/drawings/restore.ts');

/**
 * A real alert would halt the page until someone closes it.
 */
const alert = vi.spyOn(app, 'alert').mockImplementation(() => {});
delete app.ActivatorBridge; // the way to the full screen is free

const isOpen = (id: string) => find(`#${id}`).classList.contains('active');
const canvas = () => find<HTMLCanvasElement>('#pixelCanvas');
/**
 * Red, green and blue without the alpha value.
 */
const colourAt = (x: number, y: number) => [
  ...(canvas().getContext('2d')?.getImageData(x, y, 1, 1).data.slice(0, 3) ?? []),
];
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((one) => one.textContent?.trim());

/**
 * Sliders listen for `input`, lists and boxes for `change`, so both are sent. These events don't
 * bubble and reach only listeners on the control itself.
 */
function set(selector: string, value: string): void {
  const control = find<HTMLInputElement>(selector);
  control.value = value;
  for (const type of ['input', 'change']) control.dispatchEvent(new Event(type));
}

/** Chooses a photo of plain squares on the draw page. */
async function choosePhoto(rows: string[]): Promise<void> {
  const address = URL.createObjectURL(await drawnPicture(rows, 20));
  app.openAlbumPicker = (callback) => callback(address);
  const before = editor.filterPicture;
  press('#dwChooseBtn');
  // The new picture may be set while the loading overlay is still up, so both are awaited.
  await eventually(() =>
    expect([editor.filterPicture !== before, isOpen('loadingOverlay')]).toEqual([true, false]),
  );
}

beforeEach(() => {
  services.exitEditorToHome?.(false);
  alert.mockClear();
});

test('a photo is painted colour by colour, saved whole, and opens again in the colours it had', async () => {
  services.openDrawPage?.();
  press('#drawEnterBtn');
  expect(isOpen('drawPage')).toBe(true);
  await choosePhoto(['wwwrrk', 'wwwwrr']);
  press('[value=fill]');
  // From the largest area: seven white squares, four red ones and one black.
  await eventually(() => expect(texts('#dwFillColors .paint')).toEqual(['铛白', '大红', '象牙黑']));
  // The swap needs a selected colour. Without one it would only show a hint and open no list of
  // paints.
  press('#dwFillColors .paint:nth-child(2)');
  press('#dwFillSwap');
  press('#dwColorList button:nth-child(36)');
  await eventually(() => expect(texts('#dwFillColors .paint')[1]).toBe('钴蓝'));

  press('#drawEnterBtn');
  await eventually(() => expect(document.body.className).toContain('perler-mode'));
  // Entering clears the selection, so the legend starts with all colours and not with the red one
  // selected before.
  expect(find('#auxDlSwatch').textContent).toContain('全部颜色');
  // With no colour in hand, the first press only picks white. The second marks white as done and
  // goes on to the blue, so the white squares turn grey.
  press('#auxDlDone');
  press('#auxDlDone');
  await eventually(() => expect(colourAt(10, 10)).toEqual([128, 128, 128]));
  expect([find('#auxDlSwatch').textContent?.trim(), colourAt(70, 10)]).toEqual(['钴蓝', [0, 71, 171]]);
  press('#auxSaveBtn');
  const saved = store.loadSavedDrawings()[0].name;
  // These two finish the blue and the black. Nothing is left to paint then, and the button is
  // disabled.
  press('#auxDlDone');
  press('#auxDlDone');
  await eventually(() => expect(find<HTMLButtonElement>('#auxDlDone').disabled).toBe(true));
  press('#auxBackBtn');
  // Coming back drops the single colour, so the white squares are white again.
  await eventually(() => expect([isOpen('drawPage'), colourAt(10, 10)]).toEqual([true, [255, 255, 255]]));

  expect(app.__appHandleBack?.()).toBe(true);
  expect([editor.filterPicture, document.body.className]).toEqual([null, 'home-tab revealed home-mode']);
  await restoreDrawing(saved);
  // The blue that took the place of the red was saved, not worked out anew from the photo.
  await eventually(() => expect(texts('#dwFillColors .paint')).toEqual(['铛白', '钴蓝', '象牙黑']));
  expect([colourAt(10, 10), colourAt(70, 10)]).toEqual([
    [255, 255, 255],
    [0, 71, 171],
  ]);
  press('[value=original]');
  await eventually(() => expect(colourAt(70, 10)).toEqual([255, 0, 0])); // the photo itself was kept
});

// Three looks are asked for without waiting in between; only the last may end up on the canvas,
// where the photo's red shows it.
test('the look asked for last stays, however long an earlier one takes', async () => {
  services.openDrawPage?.();
  await choosePhoto(['rrbb', 'rrbb']);
  press('[value=line]');
  press('[value=bw]');
  press('[value=original]');
  await eventually(() => expect(colourAt(5, 5)).toEqual([255, 0, 0]));
  press('[value=line]');
  // One distinct value among the three channels means a grey, black or white pixel, which the red
  // photo can't give.
  await eventually(() => expect(new Set(colourAt(5, 5)).size).toBe(1));
});

test('a text becomes a sheet that follows its settings, and opens again to be adjusted', async () => {
  services.openCalligraphyPage?.();
  press('#calliEnterBtn');
  expect(alert).toHaveBeenLastCalledWith('请输入文字');
  set('#calligraphyText', '永'.repeat(85));
  press('#calliEnterBtn');
  expect(alert).toHaveBeenLastCalledWith('最多84个字');
  set('#calligraphyText', '永和九年');
  press('#calliEnterBtn');
  await eventually(() => expect(document.body.className).toContain('aux-ss-cf'));
  // Looks for the grid line at the right edge of the first cell: its red has hardly any green,
  // white has 255. With 8 a line it is at 50 + 147.5, read at pixel 198; with 5 at 286. Row 57
  // lies below the frame, which covers 47 to 53.
  const firstCellEnds = (perLine: number) => colourAt(Math.round(50 + 1180 / perLine), 57)[1] < 128;
  expect([firstCellEnds(8), firstCellEnds(5)]).toEqual([true, false]);
  set('#auxCalliCount', '5');
  // No wait is needed: the font has settled by now, so `loadFont` calls back at once. The counter
  // in the dialog follows, though the slider beside the canvas was moved.
  expect([firstCellEnds(5), find('#calliCountVal').textContent]).toEqual([true, '5']);
  press('#auxSaveBtn');
  const saved = store.loadSavedDrawings()[0].name;
  press('#auxBackBtn');
  expect([isOpen('calligraphyDialog'), find<HTMLTextAreaElement>('#calligraphyText').value]).toEqual([
    true,
    '永和九年',
  ]);
  app.__appHandleBack?.();

  await restoreDrawing(saved);
  expect(find('#calliLivePanel').checkVisibility()).toBe(true);
  set('#calliLiveSlider', '4');
  expect([firstCellEnds(4), editor.sheet?.text]).toEqual([true, '永和九年']);
});

test('a helper grid is saved as a sheet, and whoever leaves its page while the projector is asked stays out', async () => {
  // The real function is kept to be put back below. Its replacement only stores the callback, so
  // the test decides when the projector has answered.
  const gate = services.connectProjector;
  let proceed = () => {};
  services.connectProjector = (goOn) => {
    proceed = goOn;
  };
  services.openGridPage?.();
  press('#ghPage [data-t=kou]');
  set('#gridCnt', '3');
  press('#ghEnterBtn');
  app.__appHandleBack?.();
  services.openGridPage?.();
  // This answers the request of the visit that was left. The page has been opened again since, and
  // must not be taken to the full screen by it.
  proceed();
  expect(isOpen('ghPage')).toBe(true);
  press('#ghEnterBtn');
  proceed();
  await eventually(() => expect(document.body.className).toContain('perler-mode'));
  services.connectProjector = gate as NonNullable<typeof gate>;
  expect([canvas().width, canvas().height]).toEqual([1240, 2360]);
  press('#auxSaveBtn');
  app.__appHandleBack?.();
  await restoreDrawing(store.loadSavedDrawings()[0].name);
  expect([canvas().height, document.body.classList.contains('perler-mode')]).toEqual([2360, true]);
});
