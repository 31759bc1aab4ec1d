/*
 * Pins the setting that a switch takes from a text, with switches of different forms, and the
 * quantity flow that an engine's context ends up with. One settings reader serves all texts of a
 * row.
 */
import { expect, test } from 'vitest';
import { type SwitchName, settingsOf } from '../switches.ts';
import { testContext } from './testing.ts';

test.each<[SwitchName, [string | undefined, unknown][]]>([
  [
    'BEAD_GRID',
    [
      [undefined, true],
      ['', true],
      ['false', true],
      ['0', false],
    ],
  ],
  [
    'LEGQTY_PP',
    [
      [undefined, false],
      ['true', false],
      ['1', true],
    ],
  ],
  [
    'USE_SHARP',
    [
      [undefined, false],
      ['', false],
      ['0', true],
    ],
  ],
  [
    'JPEG_MAX_MEM_MB',
    [
      [undefined, 512],
      ['', 512],
      ['0', 0],
      [' 64 ', 64],
      ['much', Number.NaN],
    ],
  ],
  [
    'CARB_CACHE_MAX',
    [
      [undefined, 40000],
      ['', 0],
      ['2', 2],
    ],
  ],
  [
    'GRID_MODEL',
    [
      [undefined, 'gridnet_v5.onnx'],
      ['', 'gridnet_v5.onnx'],
      ['mine.onnx', 'mine.onnx'],
    ],
  ],
  [
    'QTY_P_MODEL',
    [
      [undefined, 'cellcnn_qtyft_r4c.onnx'],
      ['off', null],
      ['mine.onnx', 'mine.onnx'],
    ],
  ],
])('%s', (name, cases) => {
  const env: Record<string, string | undefined> = {};
  const setting = settingsOf(env);
  for (const [text, value] of cases) {
    // The reader was made while this object was still empty, so a text counts only if it is looked
    // up at the call, not once beforehand.
    env[name] = text;
    // `toEqual` holds NaN equal to NaN, which the text "much" needs.
    expect(setting(name), `set to ${text}`).toEqual(value);
  }
});

test.each([
  [{}, '1'],
  [{ QTY_READFIX_OFF: '1' }, undefined],
  [{ QTY_READFIX: '0' }, '0'],
])('an engine started with %j reads quantities by the flow %s', (env, flow) => {
  expect(testContext(env).host.env.QTY_READFIX).toBe(flow);
});
