import { type Bucket, bucketsOf } from '../cells/buckets.ts';
import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { PALETTE_MEDIANS } from '../colour/medians.ts';
import { isNearWhite } from '../colour/shade.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { insists } from './print-scores.ts';
import { quantitiesOf } from './quantities.ts';
import type { ReadCells } from './redecode.ts';
import { spreadOf } from './spread.ts';

/** A block whose colour is its bead's to the digit wasn't measured. */
const MEASURED = 8;
const ONE_COLOUR = 12;
const SAMPLE = 240;
const ROUNDS = 9;
/** Letters that small print makes look alike. */
const ALIKE = 'MHBD';
const SAME_NUMBER_BONUS = 2;
const BLOCK_RADIUS = 30;
const OWN_COLOUR = 22;
const STRICT = 22;
const CLEARLY = 10;

/** The colours of a key's blocks, by code. */
export type BlockColours = Readonly<Record<string, Rgb>>;

/**
 * A bead misread alike in its cells and in the key leaves no difference to count. But its cells have another colour
 * than the code's others: such a minority moves to the undeclared bead that has its colour, with its quantity, when a
 * block of the key or a close match speaks for it. Answers the cells moved, by "M7→H7", or null.
 */
export function moveMinorities(
  ctx: EngineContext,
  { codes, colours, logits }: ReadCells,
  legend: Legend,
  blockOf: BlockColours,
  trusted: ReadonlySet<string>,
): { moves: Record<string, number> } | null {
  const { setting } = ctx;
  const declared = new Set(quantitiesOf(legend).keys());
  if (setting('XCV_OFF') || declared.size < 3 || !hasMeasured(blockOf)) return null;
  const misread = misreadBlocks(blockOf);
  const radius = Math.min(BLOCK_RADIUS, setting('XCV_DORPH'));
  const moves: Record<string, number> = {};
  const movedFrom = new Set<string>();
  for (const bucket of bucketsOf(codes, colours).values()) {
    const from = bucket.code;
    const anchor = declared.has(from) && !trusted.has(from) ? anchorOf(blockOf, from) : null;
    const minority = anchor && findMinority(ctx, bucket, colours, anchor);
    const to = minority && nearestUndeclared(ctx, from, minority.centre, declared);
    if (!to || trusted.has(to.code)) continue;
    const hasBlock = misread.some(
      ({ code, colour }) =>
        code !== to.code && !movedFrom.has(code) && colourDistance(colour, minority.centre) <= radius,
    );
    const isClose = to.distance <= STRICT && colourDistance(minority.centre, anchor) >= to.distance + CLEARLY;
    const doubtful = minority.cells.filter((i) => !insists(ctx, logits, i, from, to.code));
    if (!(hasBlock || isClose) || doubtful.length < setting('XCV_MIN')) continue;
    for (const i of doubtful) codes[i] = to.code;
    passQuantity(legend, from, to.code, doubtful.length);
    movedFrom.add(from);
    moves[`${from}→${to.code}`] = doubtful.length;
  }
  return Object.keys(moves).length ? { moves } : null;
}

/** The colour that a code's cells should have: its block's, else its bead's. Near white nothing can be told apart. */
function anchorOf(blockOf: BlockColours, code: string): Rgb | null {
  const block = blockOf[code];
  const anchor = block && !isNearWhite(block) ? block : MARD.get(code);
  return anchor && !isNearWhite(anchor) ? anchor : null;
}

/** A code's cells that have another colour than its block and the rest of them, if they are few. */
function findMinority(
  { setting }: EngineContext,
  { cells }: Bucket,
  colours: readonly Rgb[],
  anchor: Rgb,
): Half | null {
  const least = setting('XCV_MIN');
  const halves = cells.length >= 2 * least ? partInTwo(cells, colours) : null;
  if (!halves) return null;
  const [minority, majority] = halves.sort((a, b) => a.cells.length - b.cells.length);
  const { length } = minority.cells;
  const apart = setting('XCV_DORPH');
  const isOrphan =
    length >= least &&
    length <= cells.length * setting('XCV_RATIO') &&
    colourDistance(minority.centre, anchor) > apart &&
    colourDistance(minority.centre, majority.centre) > apart;
  return isOrphan ? minority : null;
}

/** The bead that the key lacks whose colour is nearest, if its code can be taken for another one. */
function nearestUndeclared(
  { setting }: EngineContext,
  from: string,
  colour: Rgb,
  declared: ReadonlySet<string>,
): { code: string; distance: number } | null {
  let nearest = { code: '', distance: Number.POSITIVE_INFINITY };
  for (const [code, bead] of MARD) {
    if (isNearWhite(bead) || declared.has(code)) continue;
    const bonus = code.slice(1) === from.slice(1) ? SAME_NUMBER_BONUS : 0;
    const distance = distanceToBead(colour, bead, PALETTE_MEDIANS[code]) - bonus;
    if (distance < nearest.distance) nearest = { code, distance };
  }
  const { code, distance } = nearest;
  const isConfusable = code[0] === from[0] || (ALIKE.includes(code[0]) && ALIKE.includes(from[0]));
  return distance <= setting('XCV_DTGT') && isConfusable ? nearest : null;
}

/** The key's blocks whose colour isn't that of the bead they were read as. */
const misreadBlocks = (blockOf: BlockColours): { code: string; colour: Rgb }[] =>
  Object.entries(blockOf).flatMap(([text, colour]) => {
    const code = codeKey(text);
    const own = MARD.get(code);
    const isOwn = own !== undefined && colourDistance(colour, own) <= OWN_COLOUR;
    return isNearWhite(colour) || isOwn ? [] : [{ code, colour }];
  });

function hasMeasured(blockOf: BlockColours): boolean {
  return Object.entries(blockOf).some(([code, colour]) => {
    const bead = MARD.get(codeKey(code));
    return bead && !isNearWhite(colour) && colourDistance(colour, bead) >= MEASURED;
  });
}

/** Passes so many beads from one code's quantity to another's; a code left with none leaves the key. */
export function passQuantity(legend: Legend, from: string, to: string, cells: number): void {
  const keyOf = (code: string) => Object.keys(legend).find((key) => codeKey(key) === code) ?? code;
  const left = Math.max(0, (legend[keyOf(from)] ?? 0) - cells);
  if (left) legend[keyOf(from)] = left;
  else delete legend[keyOf(from)];
  legend[keyOf(to)] = (legend[keyOf(to)] ?? 0) + cells;
}

interface Half {
  cells: number[];
  centre: Rgb;
}

/** Parts cells by colour around two centres, which start from the darkest and the brightest; null when all look alike. */
function partInTwo(cells: readonly number[], colours: readonly Rgb[]): [Half, Half] | null {
  const step = Math.ceil(cells.length / SAMPLE);
  const sample = cells.filter((_, i) => i % step === 0);
  const brightness = (i: number) => colours[i][0] + colours[i][1] + colours[i][2];
  const darkest = sample.reduce((best, i) => (brightness(i) < brightness(best) ? i : best));
  const brightest = sample.reduce((best, i) => (brightness(i) > brightness(best) ? i : best));
  let centres: [Rgb, Rgb] = [colours[darkest], colours[brightest]];
  if (colourDistance(...centres) <= ONE_COLOUR) return null;

  const part = (among: readonly number[]): [number[], number[]] => {
    const halves: [number[], number[]] = [[], []];
    for (const i of among) {
      const isSecond = colourDistance(colours[i], centres[0]) > colourDistance(colours[i], centres[1]);
      halves[isSecond ? 1 : 0].push(i);
    }
    return halves;
  };
  for (let round = 0; round < ROUNDS; round++) {
    const [first, second] = part(sample);
    if (!first.length || !second.length) break;
    centres = [spreadOf(first, colours).mean, spreadOf(second, colours).mean];
  }
  const [first, second] = part(cells);
  return first.length && second.length
    ? [
        { cells: first, centre: centres[0] },
        { cells: second, centre: centres[1] },
      ]
    : null;
}

/** Charts print a bead between its palette colour and the one known from rendered charts. */
function distanceToBead(colour: Rgb, bead: Rgb, rendered: Rgb | undefined): number {
  if (!rendered) return colourDistance(colour, bead);
  const way = rendered.map((channel, i) => channel - bead[i]);
  const length = way.reduce((sum, part) => sum + part * part, 0);
  const along = way.reduce((sum, part, i) => sum + part * (colour[i] - bead[i]), 0);
  const share = length ? Math.min(1, Math.max(0, along / length)) : 0;
  return colourDistance(colour, [
    bead[0] + share * way[0],
    bead[1] + share * way[1],
    bead[2] + share * way[2],
  ]);
}
