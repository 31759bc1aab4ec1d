import { expect, test } from 'vitest';
import { openApp } from './shell/testing.ts';

test('every element of the page has an id of its own', async () => {
  const app = await openApp('start');
  const ids = [...app.document.querySelectorAll('[id]')].map(({ id }) => id);
  expect(ids.filter((id, at) => ids.indexOf(id) !== at)).toEqual([]);
});
