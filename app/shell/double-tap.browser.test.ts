import { expect, test } from 'vitest';
import { doubleTap, openApp } from './testing.ts';

const app = await openApp('double-tap');

test('the second of two taps never presses what the first one brought under the finger', async () => {
  const pressed: string[] = [];
  const addButton = (name: string) => {
    const button = app.document.createElement('button');
    button.style.cssText = 'position: fixed; inset: 0; z-index: 9999';
    button.onclick = () => {
      pressed.push(name);
      if (name === 'card') button.hidden = true;
    };
    app.document.body.append(button);
  };
  addButton('start');
  addButton('card');
  await doubleTap([200, 400]);
  expect(pressed).toEqual(['card']);
  await new Promise((resolve) => app.setTimeout(resolve, 400));
  await doubleTap([200, 400]);
  expect(pressed).toEqual(['card', 'start', 'start']);
});
