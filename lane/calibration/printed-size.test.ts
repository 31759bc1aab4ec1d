/*
 * Each test draws a bead chart whose true lattice is known, hands settleSize a lattice derived
 * from it, and checks the size that comes back and whether it is doubted. The context, the model
 * sessions and one titled chart are made once, before the tests run, and are shared. Tests that
 * alter pixels do so in a copy, so the drawn pictures stay intact.
 */
import { expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook, type Look } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import type { Pattern } from '../../training/charts/pattern.ts';
import { Random } from '../../training/charts/random.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { nodeHost } from '../node/host.ts';
import { settleSize } from './printed-size.ts';

const NO_RULERS = { left: false, right: false, top: false, bottom: false };

/** A chart of 30 × 24 cells without rulers, whose title says so or not. */
function chart(isTitled: boolean, more: Partial<Look> = {}, pattern?: Pattern, size = '30×24') {
  // Looks are chosen at random, so seeds are tried in turn until a title contains the wanted text;
  // a text that no title can contain would loop forever. Untitled charts return at seed 1.
  for (let seed = 1; ; seed++) {
    const random = new Random(seed);
    const wish = {
      cols: 30,
      rows: 24,
      pitch: 30,
      border: 0,
      rulers: NO_RULERS,
      printed: true,
      inkStrength: 1,
    };
    const plain = { title: isTitled, watermark: false, screen: false, legend: 'none' as const };
    // The last spread wins, so `more` can override both the wish and the plain look.
    const drawn = drawPage(
      random,
      chooseLook(random, heldOutFaces(), { ...wish, ...plain, ...more }),
      pattern,
    );
    if (!isTitled || drawn.truth.title?.text.includes(size)) return drawn;
  }
}

const ctx = createContext({ ...nodeHost, env: {} });
const sessions = await getSessions(ctx);
const titled = chart(true);
const { lattice } = titled.truth;
const { cols, rows, pitchX, pitchY, originX, originY } = lattice;

// Case one gives 25 columns, but the modelled 30 match the title, so the modelled origin is the
// nearer start. In case two both lattices begin a row too high: 24 rows from there would miss the
// last one, so another start must be found. Case three squeezes 28 rows into the height of 24, and
// case four covers the same area with 15 × 12 cells of twice the pitch.
test.each([
  [
    'that lacks columns which the boundary model saw',
    { cols: 25, originX: originX + 5 * pitchX, modelled: lattice },
  ],
  [
    'of which the boundary model saw as many rows, but one further up',
    { rows: rows + 1, originY: originY - pitchY, modelled: { ...lattice, originY: originY - pitchY } },
  ],
  ['with too many rows in the same place', { rows: 28, pitchY: (pitchY * rows) / 28 }],
  ['that took four cells for one', { cols: 15, rows: 12, pitchX: 2 * pitchX, pitchY: 2 * pitchY }],
])('a title corrects a lattice %s', async (_, wrong) => {
  const settled = await settleSize(ctx, sessions, titled.picture, { ...lattice, ...wrong }, true);
  expect(settled).toMatchObject({ loc: { cols, rows }, isSizeDoubted: false });
  // With 0 digits toBeCloseTo allows less than half a pixel, so a lattice that is a whole cell off
  // fails even with the right counts.
  for (const key of ['originX', 'originY', 'pitchX', 'pitchY'] as const)
    expect(settled.loc[key]).toBeCloseTo(lattice[key], 0);
});

test('a title is read whole that begins above columns which weren’t found', async () => {
  const { picture, truth } = chart(true, {}, undefined, '30×24 5色');
  const { lattice: whole } = truth;
  // Two columns are missing on the left and no modelled lattice is given, so the 28 columns can
  // only grow to the title's 30 by finding the side where they belong.
  const lacking = { ...whole, cols: 28, originX: whole.originX + 2 * whole.pitchX };
  const { loc } = await settleSize(ctx, sessions, picture, lacking, true);
  expect(loc).toMatchObject({ cols: 30, rows: 24, originX: expect.closeTo(whole.originX, 0) });
});

test('without print a size is doubted on photographs only, unless lines and model agree on it', async () => {
  // Earlier tests leave a title in the shared context. It has to be overwritten with null here,
  // since any title left there makes an unconfirmed size doubted.
  const { picture, truth } = chart(false);
  const settle = async (isPhoto: boolean, isAgreed: boolean) =>
    (
      await settleSize(
        ctx,
        sessions,
        picture,
        { ...truth.lattice, isAgreed, modelled: truth.lattice },
        isPhoto,
      )
    ).isSizeDoubted;
  expect(await settle(true, false)).toBe(true);
  expect(await settle(true, true)).toBe(false);
  // Off photographs agreement isn't asked for: a modelled lattice that doesn't end on bare paper
  // is enough.
  expect(await settle(false, false)).toBe(false);
});

test.each([
  ['a photographed sheet', true],
  ['a page on a screen', false],
])(
  'a title doesn’t tell on which side of a figure without lines %s has its empty columns',
  async (_, isPhoto) => {
    // -1 leaves a cell empty, here the first two of each row; the others cycle through beads 0, 1
    // and 2.
    const beads = new Int16Array(cols * rows).map((_, i) => (i % cols < 2 ? -1 : i % 3));
    const { picture, truth } = chart(true, { lines: null, empty: 'paper', cell: 'square' }, beads);
    const figure = { ...truth.lattice, cols: cols - 2, originX: truth.lattice.originX + 2 * pitchX };
    const settled = await settleSize(ctx, sessions, picture, figure, isPhoto);
    // The origin is left unchecked: without lines, two empty columns look the same on either side.
    // The title settles the count of 30, but not the place, hence the doubt.
    expect(settled).toMatchObject({ loc: { cols, rows }, isSizeDoubted: true });
  },
);

test('a title brings back the part of a figure that lies beyond empty rows without lines', async () => {
  // Rows 4 to 9 are empty (cells 120 to 299), which parts rows 0 to 3 from the figure below.
  const beads = new Int16Array(cols * rows).map((_, i) => (i >= 4 * cols && i < 10 * cols ? -1 : i % 3));
  const { picture, truth } = chart(true, { lines: null, empty: 'paper', cell: 'square' }, beads);
  const { originY, pitchY } = truth.lattice;
  // Below there is room for as many rows.
  const { rgb, w, h } = picture;
  // Twice the height at three bytes a pixel makes 6 × w × h. With this room, 24 rows counted down
  // from the lower figure would still lie in the picture, so its edge can't rule them out.
  const page = { w, h: 2 * h, rgb: new Uint8Array(6 * w * h).fill(rgb[0]) };
  page.rgb.set(rgb);
  const lower = { ...truth.lattice, rows: rows - 10, originY: originY + 10 * pitchY };
  const settled = await settleSize(ctx, sessions, page, lower, false);
  expect(settled.loc).toMatchObject({ cols, rows });
  expect(settled.loc.originY).toBeCloseTo(originY, 0);
});

test('rulers that are half hidden don’t make a grid too small for the beads that its title counts', async () => {
  const hidden = { printed: false, rulers: { ...NO_RULERS, top: true, bottom: true } };
  const { picture, truth } = chart(true, hidden, undefined, '30×24 8色 共 717 颗');
  const { originX, originY, pitchX, pitchY } = truth.lattice;
  const rgb = picture.rgb.slice();
  const middle = Math.round(originX + 15 * pitchX);
  // The strips run from 1.3 to 0.1 cells above the grid and from 0.1 to 1.3 below it, so only the
  // right half of each ruler is whitened and no bead is touched.
  for (const top of [originY - 1.3 * pitchY, originY + (rows + 0.1) * pitchY])
    for (let y = Math.round(top); y < top + 1.2 * pitchY; y++)
      rgb.fill(255, 3 * (y * picture.w + middle), 3 * (y + 1) * picture.w);
  // Rulers that seem to bear out 29 columns give 29 × 24 = 696 cells, too few for 717 beads, and
  // are dropped; 30 × 24 = 720 holds them.
  const settled = await settleSize(ctx, sessions, { ...picture, rgb }, { ...truth.lattice, cols: 29 }, true);
  expect(settled.loc).toMatchObject({ cols, rows });
});

test('photographed rulers that were read but for one end correct a size that all else agrees on, which is doubted then', async () => {
  const { picture, truth } = chart(false, { rulers: { ...NO_RULERS, top: true, left: true } });
  const { originX, originY, pitchX } = truth.lattice;
  const hiddenFrom = Math.round(originX + 20.5 * pitchX);
  const rgb = picture.rgb.slice();
  for (let y = 0; y < originY - 2; y++)
    rgb.fill(255, 3 * (y * picture.w + hiddenFrom), 3 * (y + 1) * picture.w);
  // The extra column is on the left, so the right edge is still true. Rulers that place the first
  // cell one column further on leave 31 - 1 = 30 columns, though the top one can't show where it
  // ends.
  const tooWide = { ...truth.lattice, cols: cols + 1, originX: originX - pitchX, isAgreed: true };
  const settled = await settleSize(ctx, sessions, { ...picture, rgb }, tooWide, true);
  // Without the far end of the top ruler the claim isn't whole, and its 30 columns aren't the
  // agreed 31, so the corrected size stays doubted.
  expect(settled).toMatchObject({ loc: { cols, rows, originX }, isSizeDoubted: true });
});

test('a picture that shows only a part of a grid keeps that part’s size, doubted, whatever its title says', async () => {
  const { picture } = titled;
  // The picture ends with row 18, so the title's 24 rows from the same origin reach beyond it and
  // that claim is passed over. The title itself still casts doubt on the size kept.
  const h = Math.round(lattice.originY + 18 * pitchY);
  const part = { ...picture, h, rgb: picture.rgb.subarray(0, 3 * picture.w * h) };
  const settled = await settleSize(ctx, sessions, part, { ...lattice, rows: 18 }, false);
  expect(settled).toMatchObject({ loc: { cols, rows: 18 }, isSizeDoubted: true });
});
