import { expect, test, vi } from 'vitest';
import { eventually } from '../../shell/testing.ts';
import markup from './tutorial.html?raw';
import { startTutorial, stepTutorialBack } from './tutorial.ts';

const GUIDE = {
  modules: [
    null,
    { id: 'new', title: '<b>新</b>', blocks: [{ t: 'img' }, 5, { t: 'p', x: '<i>字</i>' }] },
    { id: 'bare' },
  ],
};

test('the makers’ guide replaces the known one, stays for the next time, and bad entries hide no others', async () => {
  localStorage.clear();
  document.body.innerHTML = `<div id="connectCard"></div>${markup}`;
  startTutorial();
  const open = () => document.getElementById('connectCard')?.click();
  const cards = () => [...document.querySelectorAll<HTMLElement>('#gdGrid button')];
  const fetched = vi.spyOn(window, 'fetch').mockRejectedValue(new Error('offline'));

  open();
  expect(cards().length).toBe(7);
  fetched.mockResolvedValue(Response.json(GUIDE));
  open();
  await eventually(() => expect(cards().map((card) => card.textContent)).toEqual(['<b>新</b>', '']));
  cards()[0].click();
  expect(document.getElementById('gdDetailScroll')?.textContent).toBe('<i>字</i>');

  fetched.mockResolvedValue(Response.json({ chapters: [] }));
  open();
  expect(cards().length).toBe(2);
  expect([1, 2, 3].map(() => stepTutorialBack())).toEqual([true, true, false]);
});
