/*
 * Runs the whole app in a browser against a box served under a local path, and follows the
 * keystone corners from the finger to the projected frame and into storage. The first test drags a
 * corner, sends the picture and reads colours from the frame that arrived. The second opens the
 * app again with the corners which the first one saved, so the two must run in this order.
 */
import { expect, test } from 'vitest';
import { drag, eventually, inPage, openApp } from '../../shell/testing.ts';

const box = '/api/projector-box/keystone';

/** Opens the app beside a box that it knows, with a picture of four colours on the full screen. */
async function openFullscreen(): Promise<Window & typeof globalThis> {
  const { code } = await (await fetch(box)).json();
  const link = new URLSearchParams(code.split('?')[1]);
  // The addresses and the token must be in storage before the app opens, so that it starts with a
  // box it already knows.
  localStorage.setItem('zqlt_notify_url', link.get('notify') ?? '');
  localStorage.setItem('zqlt_frame_url', link.get('frame') ?? '');
  localStorage.setItem('zqlt_proj_token', link.get('token') ?? '');
  return openApp('keystone');
}

/**
 * The letters are the four quarters, row by row: red and black above, white and blue below.
 */
async function showPicture(app: Window & typeof globalThis): Promise<void> {
  const { openPhoto, press } = inPage(app);
  await openPhoto(['rk', 'wb']);
  press('#startPerlerBtn');
}

test('the box shows the picture on the corners that the user has dragged', async () => {
  const app = await openFullscreen();
  await showPicture(app);
  const { find, press } = inPage(app);
  const middle = (selector: string): [number, number] => {
    const { left, top, width, height } = find(selector).getBoundingClientRect();
    return [left + width / 2, top + height / 2];
  };
  press('#keystoneBtn');
  const [x, y] = middle('#kh0');
  // Moves the top left corner 40 pixels right and 20 down in two steps. The other three stay, so
  // the box around the picture keeps its size.
  await drag([x, y], [x + 20, y + 10], [x + 40, y + 20]);
  press('#keystoneDoneBtn');
  const shown = find('#pixelCanvas').getBoundingClientRect();
  expect(middle('#kh0')[0]).toBe(0); // put away

  // Counted before the press, so that the wait below ends on exactly one new frame.
  const { frames } = await (await fetch(box)).json();
  press('#projectBtn');
  await eventually(async () => expect((await (await fetch(box)).json()).frames).toBe(frames + 1));
  const frame = await createImageBitmap(await (await fetch(`${box}/frame`)).blob());
  // Canvas pixels for each pixel of the window. The frame is measured in the former and the drag
  // in the latter, so places derived from the drag are multiplied by this.
  const scale = find<HTMLCanvasElement>('#pixelCanvas').width / shown.width;
  expect([frame.width, frame.height]).toEqual(
    [shown.width, shown.height].map((side) => Math.round(side * scale)),
  );

  const context = new OffscreenCanvas(frame.width, frame.height).getContext('2d');
  context?.drawImage(frame, 0, 0);
  // Tells only bright from dark in each channel, so small shifts of colour from encoding the frame
  // don't matter.
  const colourAt = (right: number, down: number) =>
    [...(context?.getImageData(right, down, 1, 1).data ?? [])].slice(0, 3).map((value) => value > 128);
  expect(colourAt(5, 5)).toEqual([false, false, false]); // outside the picture
  // The corner now lies at (40, 20), so (48, 30) is just inside it, in the red quarter.
  expect(colourAt(48 * scale, 30 * scale)).toEqual([true, false, false]);
  expect(colourAt(10, frame.height - 10)).toEqual([true, true, true]);
  expect(colourAt(frame.width - 10, frame.height - 10)).toEqual([false, false, true]);
});

test('saved corners outlive the app, a cancelled change does not, and the way home forgets them', async () => {
  // Read before the app opens, to show that starting up leaves the stored corners as they were.
  const saved = localStorage.getItem('zqlt_keystone');
  const app = await openFullscreen();
  const { find, press, load } = inPage(app);
  expect(find('#keystoneBtn').className).toContain('keystone-active');
  expect(localStorage.getItem('zqlt_keystone')).toBe(saved);

  await showPicture(app);
  expect(localStorage.getItem('zqlt_keystone')).toBeNull(); // a new picture starts flat
  // The transform without any corners, which cancelling has to bring back exactly.
  const flat = find('#pixelCanvas').style.transform;
  const { fullscreen } = await load<typeof import('../../canvas/fullscreen.ts')>('/app/canvas/fullscreen.ts');
  fullscreen.scale = 5;
  press('#panReset');
  press('#keystoneBtn');
  const { left, top, right } = find('#kh2').getBoundingClientRect();
  expect(right).toBeLessThan(app.innerWidth); // within reach, though the picture was larger than the window
  // Pulls the bottom right corner 26 pixels inwards, so there is a change to cancel.
  await drag([left + 26, top + 26], [left, top]);
  press('#keystoneCancelBtn');
  expect(find('#pixelCanvas').style.transform).toBe(flat);

  // One short press stores a pan. Without it, the null at the end would prove nothing about
  // forgetting.
  find('#panRight').dispatchEvent(new PointerEvent('pointerdown'));
  find('#panRight').dispatchEvent(new PointerEvent('pointerup'));
  expect(localStorage.getItem('zqlt_pan')).toBe('{"x":12,"y":0}');
  app.__appHandleBack?.(); // out of the full screen
  app.__appHandleBack?.(); // home
  expect(localStorage.getItem('zqlt_pan')).toBeNull();
});
