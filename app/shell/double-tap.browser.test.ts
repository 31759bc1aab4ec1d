/*
 * Covers the app's screen with a part, taps it twice and compares which parts were pressed. All
 * parts share one z-index, so the one added last lies on top and gets the next tap.
 */
import { expect, test } from 'vitest';
import { doubleTap, openApp } from './testing.ts';

const app = await openApp('double-tap');

test('the second of two taps never presses what the first one brought under the finger', async () => {
  let pressed: string[] = [];
  /** A part that covers the screen; `press` is what its press does. */
  const addPart = (name: string, press = (_part: HTMLElement) => {}, tag: 'button' | 'div' = 'button') => {
    const part = app.document.createElement(tag);
    part.textContent = name;
    part.style.cssText = 'position: fixed; inset: 0; z-index: 9999';
    part.onclick = () => {
      pressed.push(name);
      press(part);
    };
    app.document.body.append(part);
  };
  const tapTwice = async () => {
    pressed = [];
    // Longer than `SECOND_TAP_MS`, 350 ms, or this first tap could count as the second one of the
    // pair before.
    await new Promise((resolve) => app.setTimeout(resolve, 400));
    await doubleTap([200, 400]);
    return pressed;
  };
  addPart('start');
  expect(await tapTwice()).toEqual(['start', 'start']);
  addPart('card that goes', (card) => card.remove());
  // With the card gone, the second tap meets `start`, a control with another text, and is
  // swallowed.
  expect(await tapTwice()).toEqual(['card that goes']);
  addPart('button of a sheet', () => addPart('dimmed page', undefined, 'div'));
  expect(await tapTwice()).toEqual(['button of a sheet']);
});
