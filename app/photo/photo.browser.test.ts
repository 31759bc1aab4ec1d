/*
 * Drives the photo page in one app instance that all the tests share, so their order matters: each
 * starts from the size, brand and pattern that the one before left behind. The helpers read the
 * page as a user sees it, from toasts, counters and colour rows, and turn cells of the pattern
 * into points for touches. A conversion ends later than the press that starts it, so checks on its
 * result wait with eventually, while painting, saving and merging are checked at once.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { drag, eventually, hold, inPage, openApp, touch } from '../shell/testing.ts';

const app = await openApp('photo');
const { find, press } = inPage(app);
const text = (selector: string) => find(selector).textContent;
const toasts = () => [...app.document.querySelectorAll('.toast')].map((toast) => toast.textContent);
const rows = () =>
  [...app.document.querySelectorAll('#phColorList .colour')].map((row) =>
    row.textContent?.trim().split(/\s+/),
  );

/** The middle of a cell on the preview. */
function cell(x: number, y: number): [number, number] {
  // The preview is scaled to fit, so the side of a cell comes from its size on screen. Shown 300
  // px square with 16×16 cells, cell(0, 9) lies 9.375 px right of and 178.125 px below its corner.
  const { left, top, width, height } = find('#phPreviewImg').getBoundingClientRect();
  const [columns, lines] = (text('#phStatSize') ?? '').split('×').map(Number);
  return [left + ((x + 0.5) * width) / columns, top + ((y + 0.5) * height) / lines];
}

/** Two presses right after each other open one thing. */
const openPage = () =>
  eventually(() => {
    // The press is part of what is retried, so one that comes too early is simply made again until
    // the page is active.
    press('#photoUploadPanel');
    expect(find('#photoPage').className).toContain('active');
  });

beforeAll(openPage);

test('a picture from the album becomes a pattern that follows the chosen size, brand and colours', async () => {
  // All three go through withImage, which only says what is missing, hence three equal toasts and
  // no page opened.
  for (const button of ['#phToolSave', '#phToolShare', '#phCalcBtn']) press(button);
  expect(toasts()).toEqual(Array(3).fill('请先选择图片'));
  press('#phChooseBtn');
  await eventually(() => press('#phoneAlbum [alt="cat.jpg"]'));
  await eventually(() => expect([text('#phStatTotal'), text('#phStatSize')]).toEqual(['1,024粒', '32×32']));

  press('[data-pick=brand]');
  find('#phPickList').querySelectorAll<HTMLElement>('.option')[2].click();
  expect(text('#phBrandVal')).toBe('Hama');
  await eventually(() => expect(rows()[0]?.[0]).toMatch(/^H\d/));
  press('[data-pick=size]');
  find('#phPickList').querySelectorAll<HTMLElement>('.option')[4].click();
  // No await lies between the choice and this press, so the conversion is still running.
  press('#phToolSave'); // or the pattern of the size before would be saved
  expect(toasts().at(-1)).toBe('像素稿生成中，请稍候再点');
  await eventually(() => expect(text('#phStatSize')).toBe('64×64'));
});

test('a finger paints on the preview, and the whole touch is undone at once', async () => {
  press('[data-pick=size]');
  find('#phPickList').querySelectorAll<HTMLElement>('.option')[0].click();
  await eventually(() => expect(text('#phStatTotal')).toBe('256粒'));
  const before = rows();
  const { left, top } = find('#phEditFab').getBoundingClientRect();
  // The button follows the finger 40 px to the left, well past the 8 px that make a drag, so the
  // next touch at left - 20 is on it again. That one counts as a press and opens the tools,
  // without which no stroke would paint.
  await drag([left + 20, top + 20], [left, top + 20], [left - 20, top + 20]);
  await drag([left - 20, top + 20]); // a press right after the button was dragged away
  press('#phEditEraser');
  // Ten cells of the first column go, 256 - 10 = 246; the brush then fills five of them again,
  // which makes 251.
  await drag(cell(0, 0), cell(0, 9));
  expect(text('#phStatTotal')).toBe('246粒');
  press('#phEditBrush'); // fills empty cells as well
  await drag(cell(0, 0), cell(0, 4));
  expect(text('#phStatTotal')).toBe('251粒');
  await touch([cell(8, 8)], [cell(8, 8), cell(12, 12)]); // a pinch
  expect(text('#phStatTotal')).toBe('251粒');
  // One undo for the brush and one for the eraser must be enough. A step left behind by the pinch
  // would use up one of them, and the colours would differ from those noted before.
  press('#phEditUndo');
  press('#phEditUndo');
  expect(rows()).toEqual(before);
  press('#phEditUndo'); // the conversion to this size
  // The size button has to go back together with the pattern, not just the counter.
  expect([text('#phStatSize'), text('#phSizeVal')]).toEqual(['64×64', '64×64']);
});

test('under the finger a cell looks as it does afterwards', async () => {
  const preview = find<HTMLCanvasElement>('#phPreviewImg');
  press('#phToolGrid');
  let painted = '';
  // The eraser goes first, so that the brush finds an empty cell. The other way round it might lay
  // down the colour that is already there, and the wait for a changed picture would run out.
  for (const tool of ['#phEditEraser', '#phEditBrush']) {
    press(tool);
    const before = preview.toDataURL();
    await hold(cell(20, 20), () =>
      eventually(() => {
        // Taken while the finger is still down; the picture after it has gone must match this one
        // to the pixel.
        painted = preview.toDataURL();
        expect(painted).not.toBe(before);
      }),
    );
    // Comparing to a boolean keeps two long data URLs out of the message when this fails.
    expect(preview.toDataURL() === painted).toBe(true);
  }
});

test('a size that was taken back has no part in the next conversion', async () => {
  press('[data-pick=size]');
  find('#phPickList').querySelectorAll<HTMLElement>('.option')[0].click();
  await eventually(() => expect(text('#phStatSize')).toBe('16×16'));
  // Undo must bring back the choice of size as well as the pattern, since the brand chosen next
  // converts the picture again. A size left at 16 would show at the end.
  press('#phEditUndo');
  press('[data-pick=brand]');
  find('#phPickList').querySelectorAll<HTMLElement>('.option')[1].click();
  await eventually(() => expect(rows()[0]?.[0]).toMatch(/^P\d/));
  expect(text('#phStatSize')).toBe('64×64');
});

test('a size chosen on the way out is there when the page opens again', async () => {
  press('[data-pick=size]');
  find('#phPickList').querySelectorAll<HTMLElement>('.option')[2].click();
  press('#photoPageBack');
  // The photo page ignores changes while it is closed, so its own counter can't tell when the
  // conversion is done.
  await eventually(() => expect(text('#statSize')).toMatch(/^32×32/));
  await openPage();
  expect([text('#phSizeVal'), text('#phStatSize')]).toEqual(['32×32', '32×32']);
});

test('sharing exports the drawing that it saved, and nothing when saving fails', async () => {
  const exported = vi.spyOn(app.FileBridge as NonNullable<typeof app.FileBridge>, 'exportToGallery');
  const alerted = vi.spyOn(app, 'alert').mockImplementation(() => {});
  press('#phToolShare');
  expect(toasts()).toContain('已导出到相册，可从相册分享');
  expect(exported).toHaveBeenCalledOnce();

  // Makes the saving fail from here on, until a later request empties the list again.
  await fetch('/api/phone/photo/settings', {
    method: 'PATCH',
    body: JSON.stringify({ failing: ['saveDrawing'] }),
  });
  press('#phToolShare');
  expect(alerted).toHaveBeenCalledOnce();
  // Still the one call from before: share returned ahead of the export.
  expect(exported).toHaveBeenCalledOnce();
});

test('the page opens again as it was left, with changes kept as one draft', async () => {
  const drawings = async () =>
    (await (await fetch('/api/phone/photo/listDrawings', post)).json()).list.length;
  // Read only when drawings is called, so no call may stand above this line.
  const post = { method: 'POST', body: '[]' };
  await fetch('/api/phone/photo/settings', { method: 'PATCH', body: '{"failing": []}' });
  const before = await drawings();
  const colours = rows().length;
  // Two taps end in a single merge, so the list gets one row shorter and not two.
  for (const _ of 'two taps') press('#phColorList .btn'); // merge a colour
  const merged = rows();
  expect(merged).toHaveLength(colours - 1);
  press('#photoPageBack');
  expect(app.document.body.className).not.toContain('has-canvas');
  // Leaving the page stored the changed pattern as one new drawing. The later exits must not add
  // another, hence the same number each time.
  expect(await drawings()).toBe(before + 1);
  await openPage();
  expect(rows()).toEqual(merged);
  press('#phColorList .btn');
  press('[data-tab=my]');
  expect(await drawings()).toBe(before + 1);

  // Puts another drawing into the editor. The photo that comes back afterwards must still belong
  // to its own draft, or leaving it would add a second one.
  press('#myDrawingsGrid .drawing:nth-child(2) .work');
  await eventually(() => expect(find('#bcPage').className).toContain('active'));
  app.__appHandleBack?.();
  await openPage();
  press('#phColorList .btn');
  press('#photoPageBack');
  expect(await drawings()).toBe(before + 1);
});

test('the beading of the photo goes on where its drawing stands, which was opened by itself meanwhile', async () => {
  const beaded = () => text('#bdProgF');
  const openPhotoGuide = async () => {
    await openPage();
    press('#phCalcBtn');
    press('#bcStart');
  };
  await openPhotoGuide();
  press('#bdDone'); // takes up the first colour
  press('#bdDone');
  const atFirst = beaded();
  press('#bdBack');
  press('#photoPageBack');
  await eventually(() => press('#myDrawingsGrid .work'));
  await eventually(() => expect(find('#bdPage').className).toContain('active'));
  expect(beaded()).toBe(atFirst);
  press('#bdDone');
  const atLast = beaded();
  // Makes sure that the progress moved at all, or the last comparison would prove nothing.
  expect(atLast).not.toBe(atFirst);
  press('#bdBack');
  await openPhotoGuide();
  expect(beaded()).toBe(atLast);
});
