import { expect, test } from 'vitest';
import { eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('home');
const { find, press } = inPage(app);
const marked = () => [...find('#hv2BnDots').children].findIndex((dot) => dot.className === 'on');

function swipe(distance: number): void {
  const track = find('#hv2BnTrack');
  const at = (clientX: number) => [new Touch({ identifier: 1, target: track, clientX })];
  track.dispatchEvent(new TouchEvent('touchstart', { touches: at(200) }));
  track.dispatchEvent(new TouchEvent('touchend', { changedTouches: at(200 + distance) }));
}

test("today's patterns follow a swipe, round and round", async () => {
  await eventually(() => expect(marked()).toBe(0));
  const last = find('#hv2BnDots').children.length - 1;
  expect(last).toBeGreaterThan(0);
  swipe(-40);
  expect(marked()).toBe(0);
  swipe(41);
  expect(marked()).toBe(last);
  swipe(-41);
  expect(marked()).toBe(0);
  swipe(-41);
  expect(marked()).toBe(1);
});

test('blank space takes a photo, but never on the home tab', async () => {
  find('#uploadArea').click();
  expect(find('#phoneAlbum')).toBeNull();
  find('[data-tab=discover]').click();
  find('#uploadArea').click();
  await eventually(() => press('#phoneAlbum [alt="cat.jpg"]'));
  await eventually(() => expect(find('#statSize').textContent).toMatch(/^32×/));

  find('[data-tab=home]').click();
  expect(app.document.body.className).toBe('revealed home-mode home-tab');
  expect(app.__appHandleBack?.()).toBe(false);
});
