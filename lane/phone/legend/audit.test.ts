/*
 * Runs the quantity audit on a painted page of four colour blocks, with text boxes made up instead
 * of recognised. `printed` lays out codes and quantities, `seeing` makes a reader of them that can
 * answer differently at scale 3 than at other scales, and `audit` passes it to `legendQtyPpAudit`.
 * A failed second reading is played by giving the two scales different texts.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import { paint, WHITE } from '../../lattice/testing.ts';
import type { NativeVision } from '../../text/title.ts';
import { legendQtyPpAudit } from './audit.ts';
import type { AuditOptions } from './audit-run.ts';

const unused: ModelSession = { run: () => Promise.reject(new Error('not asked')) };
/**
 * The audit gives up when one of the three is missing; an empty dictionary still passes that
 * check, and the sessions reject if they are ever run.
 */
const MODELS = { ppDet: unused, ppRec: unused, ppDict: [] };
const GRID = { originX: 20, originY: 0, pitchX: 20, pitchY: 20, cols: 20, rows: 5 };
const CODES = ['A1', 'B2', 'C3', 'D4'];
const TOP = 130;
const STEP = 90;

/** Four blocks under the grid; a code stands on each, and its quantity below. */
const PAGE = paint(440, 400, (x, y) => {
  const block = Math.floor((x - 20) / STEP);
  const isBlock = block >= 0 && block < 4 && (x - 20) % STEP < 60 && y >= TOP && y < TOP + 30;
  return isBlock ? (MARD.get(CODES[block]) as Rgb) : WHITE;
});
const STRIP = { rows: [{ by0: TOP, by1: TOP + 29 }] };

type Text = [x: number, y: number, text: string];

const printed = (quantities: readonly (number | string)[], more: Text[] = []): Text[] => [
  ...CODES.map((code, i): Text => [40 + i * STEP, TOP + 10, code]),
  ...quantities.map((quantity, i): Text => [40 + i * STEP, TOP + 36, String(quantity)]),
  ...more,
];

/** The phone's text recognition, whose second look may differ from its first. */
const seeing =
  (first: Text[], second = first): NativeVision =>
  async ([x0, y0, x1, y1], scale) =>
    (scale === 3 ? first : second)
      .filter(([x, y]) => x >= x0 && x < x1 && y >= y0 && y + 10 < y1)
      .map(([x, y, text]) => [x, y, x + 20, y + 10, text, 0.9] as const);

const audit = (nativeVision: NativeVision, options: AuditOptions | null = null) =>
  legendQtyPpAudit(testContext(), MODELS, PAGE, GRID, STRIP, options, { nativeVision });

test('a quantity counts when two readings agree on it, and its code is seen either way', async () => {
  // B2 reads 70 at scale 3 and 78 otherwise, so its quantity is dropped while its code stays in
  // `codeToks`.
  const found = await audit(seeing(printed([12, 70, 9, 40]), printed([12, 78, 9, 40])));
  expect(found?.pairs).toMatchObject({
    A1: { qty: 12, swM: MARD.get('A1') },
    C3: { qty: 9 },
    D4: { qty: 40 },
  });
  expect(found?.pairs.B2).toBeUndefined();
  expect(found?.codeToks).toEqual(CODES);
});

test('a code on blank paper outside the legend is none of it', async () => {
  // Rows 210 and 226 lie inside the window, which reaches from row 123 to at least 293, so
  // cropping alone can't remove them.
  const watermark: Text[] = [
    [300, TOP + 80, 'E7'],
    [300, TOP + 96, '5'],
  ];
  const found = await audit(seeing(printed([12, 70, 9, 40], watermark)));
  expect(Object.keys(found?.pairs ?? {})).toEqual(CODES);
});

test('with the title’s numbers, only quantities that add up to them are believed', async () => {
  // 12 + 70 + 9 + 40 makes 131; with 46 as the last quantity the sum is 137 and nothing is
  // returned.
  const title = { prepareOnly: true, total: 131, colors: 4 };
  expect(Object.keys((await audit(seeing(printed([12, 70, 9, 40])), title))?.pairs ?? {})).toEqual(CODES);
  expect(await audit(seeing(printed([12, 70, 9, 46])), title)).toBeNull();
});

test('under a grid too narrow for a legend none is looked for', async () => {
  // Three columns give a frame from 10 to 90, and a span of 80 is below the 100 that `frameOf`
  // asks for.
  expect(await legendQtyPpAudit(testContext(), MODELS, PAGE, { ...GRID, cols: 3 }, STRIP)).toBeNull();
});
