import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startBackRouter } from './back-router.ts';
import { services } from './services.ts';
import { startTabs } from './tabs/tabs.ts';

const back = () => window.__appHandleBack?.();
const open = () => [...document.querySelectorAll('.active')].map(({ id }) => id);

beforeEach(() => {
  document.body.className = 'home-tab';
  document.body.innerHTML = `
    <div class="app-container"><i id="uploadArea"></i><i id="canvasSection"></i><i id="controlArea"></i></div>
    <nav id="bottomTabBar"><button class="tab" data-tab="my"></button></nav>`;
  for (const name of Object.keys(services)) delete services[name as keyof typeof services];
  startTabs();
  startBackRouter([
    { id: 'colorPickerOverlay' },
    { id: 'myOverlay' },
    { id: 'bdSummary' },
    { id: 'loadingOverlay', close() {} },
    { id: 'phEditCol' },
    { id: 'photoPage' },
    { id: 'myDrawingsPage' },
  ]);
});

const addLayers = (...ids: string[]) => {
  for (const id of ids)
    document.body.insertAdjacentHTML('beforeend', `<div id="${id}" class="active"></div>`);
};

test('a browser’s own back key, or Escape, closes layers too', async () => {
  (document.querySelector('[data-tab=my]') as HTMLElement).click();
  addLayers('photoPage', 'myOverlay');
  await userEvent.keyboard('{Escape}');
  await expect.poll(open).toEqual(['photoPage']);
  await userEvent.keyboard('{Escape}');
  await expect.poll(open).toEqual([]);
});

test('each press closes one layer, topmost first, and only the clean home tab lets the phone leave', () => {
  (document.querySelector('[data-tab=my]') as HTMLElement).click();
  addLayers('myDrawingsPage', 'photoPage', 'phEditCol', 'myOverlay', 'colorPickerOverlay');
  const steps: string[][] = [];
  while (back()) steps.push(open());
  expect(steps.map((left) => left.length)).toEqual([4, 3, 2, 1, 0, 0]);
  expect(steps[2]).toEqual(['myDrawingsPage', 'photoPage']);
  expect(document.body.className).toContain('home-tab');
});

test('long work neither loses the page under it nor the app', () => {
  addLayers('photoPage', 'loadingOverlay');
  expect([back(), open()]).toEqual([true, ['photoPage', 'loadingOverlay']]);
});

test('leaving a picture ends on the clean home even when leaving fails or draws it again', () => {
  document.body.classList.add('perler-mode', 'has-canvas');
  document.body.classList.remove('home-tab');
  addLayers('bdSummary');
  services.exitEditorToHome = () => {
    document.body.classList.add('filter-mode');
    throw new Error('half way');
  };
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect([back(), document.body.className]).toEqual([true, 'perler-mode has-canvas']);
  expect([back(), back()]).toEqual([true, false]);
  expect(document.body.className).toBe('home-mode home-tab');
});

test('a page that fails to step back never lets the press leave the app', () => {
  const broken = () => {
    throw new Error('broken');
  };
  startBackRouter([{ back: broken }]);
  services.resetBottomTab = broken;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(back()).toBe(true);
});
