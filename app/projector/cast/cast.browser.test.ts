/*
 * Casts from the app to a receiver page in an iframe, and checks that the picture arrives and that
 * stopping ends the service.
 */
import { expect, test } from 'vitest';
import { eventually, inPage, openApp } from '../../shell/testing.ts';

test('another screen shows the canvas until the phone stops casting', async () => {
  const app = await openApp('cast');
  const { find, press, openPhoto } = inPage(app);
  press('#castBtn');
  expect(find('#castBar').hidden).toBe(false);
  const address = find('#castAddress').textContent ?? '';

  const screen = document.createElement('iframe');
  screen.src = '/receiver.html';
  document.body.append(screen);
  // The receiver sets up its hook while loading; called too early, the optional call below would
  // quietly do nothing.
  await new Promise((resolve) => screen.addEventListener('load', resolve));
  screen.contentWindow?.__onCastDiscovered?.(address);
  await openPhoto(['wr']);
  const canvas = screen.contentDocument?.querySelector('canvas') as HTMLCanvasElement;
  await eventually(() => expect([canvas.hidden, canvas.width, canvas.height]).toEqual([false, 448, 224]));

  press('#castStopBtn');
  expect([find('#castBar').hidden, find('#castBtn').textContent]).toEqual([true, '📺 投屏']);
  // The address must stop answering altogether.
  await expect(fetch(`${address}/state`)).rejects.toThrow();
});
