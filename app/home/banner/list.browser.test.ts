import { beforeEach, expect, test, vi } from 'vitest';
import { loadBanners } from './list.ts';

const CACHE = 'zqlt_banners_v1';
const entries = (...ids: unknown[]) => ids.map((id) => ({ id }));

/** The library answers for every pattern whose id doesn't begin with "x", the last asked first. */
beforeEach(() => {
  let waiting = 100;
  vi.spyOn(window, 'fetch').mockImplementation(async (_address, request) => {
    const { id } = JSON.parse(String(request?.body));
    waiting -= 10;
    await new Promise((resolve) => setTimeout(resolve, waiting));
    return Response.json(id.startsWith('x') ? { code: 404 } : { code: 0, data: { id } });
  });
  localStorage.setItem(CACHE, JSON.stringify({ items: entries('kept') }));
});

const tenIds = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j'];

test.each([
  ['more than eight patterns', { items: entries(...tenIds) }, tenIds.slice(0, 8), tenIds],
  ['a pattern that the library lacks', { banners: entries('a', 'x', 'c') }, ['a', 'c'], ['a', 'x', 'c']],
  ['entries without an id', { items: [null, 'a', {}, { _id: 7 }] }, ['7'], undefined],
  ['an empty list', { items: [] }, [], []],
  ['no JSON', '<html>', ['kept'], ['kept']],
  ['no answer', 'ERROR timeout', ['kept'], ['kept']],
])('%s', async (_case, file, shown, cached) => {
  const text = typeof file === 'string' ? file : JSON.stringify(file);
  window.VezivBridge = { get: (_address, callback) => (window[callback] as (raw: string) => void)(text) };
  expect((await loadBanners()).map(({ id }) => id)).toEqual(shown);
  const { items } = JSON.parse(localStorage.getItem(CACHE) ?? '');
  if (cached) expect(items).toEqual(entries(...cached));
});
