/*
 * Opens the app and follows which of three places stay outside `[inert]` while a tab is chosen and
 * a sheet opens and closes.
 */
import { expect, test } from 'vitest';
import { eventually, inPage, openApp } from './testing.ts';

test('keys and screen readers find only what lies on top', async () => {
  const { find, press } = inPage(await openApp('covered'));
  const places = ['#hv2Perler', '#mySettings', '#bottomTabBar'];
  const reachable = () => places.filter((place) => !find(place).closest('[inert]'));

  press('[data-tab=my]');
  // `shutCovered` does its work in the next animation frame, so a check right after the press
  // could still see the old state.
  await eventually(() => expect(reachable()).toEqual(['#mySettings', '#bottomTabBar']));
  press('#mySettings');
  await eventually(() => expect(reachable()).toEqual([]));
  expect(find('#mySheet').ariaLabel).toBe('设置');
  press('#mySheet .close');
  await eventually(() => expect(reachable()).toEqual(['#mySettings', '#bottomTabBar']));
});
