import { expect, test } from 'vitest';
import { doubleTap, openApp } from './testing.ts';

const app = await openApp('double-tap');

test('the second of two taps never presses what the first one brought under the finger', async () => {
  const pressed: string[] = [];
  const addPart = (name: string, tag: 'button' | 'div' = 'button') => {
    const button = app.document.createElement(tag);
    button.style.cssText = 'position: fixed; inset: 0; z-index: 9999';
    button.onclick = () => {
      pressed.push(name);
      if (name === 'card') button.hidden = true;
      if (name === 'sheet') addPart('dimmed page', 'div');
    };
    app.document.body.append(button);
  };
  addPart('start');
  addPart('card');
  await doubleTap([200, 400]);
  expect(pressed).toEqual(['card']);
  await new Promise((resolve) => app.setTimeout(resolve, 400));
  await doubleTap([200, 400]);
  expect(pressed).toEqual(['card', 'start', 'start']);
  await new Promise((resolve) => app.setTimeout(resolve, 400));
  addPart('sheet');
  await doubleTap([200, 400]);
  expect(pressed.slice(3)).toEqual(['sheet']);
});
