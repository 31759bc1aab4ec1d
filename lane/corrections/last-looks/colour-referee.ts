import { cellsByCode } from '../../cells/buckets.ts';
import type { CellCodes } from '../../cells/cell-codes.ts';
import { type CellLogits, readMargin } from '../../cells/logits.ts';
import { normalCodeOf } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import { PALETTE_MEDIANS } from '../../colour/medians.ts';
import type { EngineContext } from '../../core/context.ts';
import type { CellPatch } from '../../image/types.ts';
import type { Legend } from '../../legend/legend.ts';
import { mean, median } from '../../math/numeric.ts';
import { solve } from '../../math/solve.ts';

const FEWEST_CODES = 4;
const EMPTY = 0.1;
/** The share of cells whose code is still what was read in them, for the readings to be worth learning from. */
const AGREEING = 0.6;

interface Chart {
  codes: CellCodes;
  cells: readonly CellPatch[];
  logits: CellLogits;
}

/** A code of the key, as the chart shows it. */
interface Shown {
  code: string;
  /** The bead's colour on any chart, and what it should look like on this one. */
  bead: Rgb;
  expected: Rgb;
  /** How far its surest cells stray from that. */
  stray: number;
}

/**
 * Learns from the surest cells what this picture does to the beads' colours, then moves unsure cells to another code of
 * the key where they clearly have its colour. Answers how many.
 */
export function refereeByColour(ctx: EngineContext, chart: Chart, legend: Legend): number {
  const { setting } = ctx;
  const { codes, cells, logits } = chart;
  const beads = new Map(
    Object.keys(legend).flatMap((key) => {
      const bead = PALETTE_MEDIANS[codeKey(key)] ?? MARD.get(codeKey(key));
      return bead ? [[codeKey(key), bead] as const] : [];
    }),
  );
  if (!setting('COLOR_ARB') || beads.size < FEWEST_CODES) return 0;
  const judged = codes.flatMap((code, i) => (code && cells[i] && beads.has(codeKey(code)) ? [i] : []));
  const agreeing = judged.filter((i) => codeKey(codes[i] as string) === normalCodeOf(logits, i));
  const agree = setting('CARB_AGREE') ?? AGREEING;
  if (agreeing.length < agree * judged.length) return 0;

  const colours = new Map<number, Rgb>();
  const colourOf = (i: number): Rgb => {
    const colour = colours.get(i) ?? mainColour(cells[i]);
    colours.set(i, colour);
    return colour;
  };
  const shown = learn(ctx, chart, agreeing, beads, colourOf);
  const most = Math.ceil(codes.length * setting('CARB_FCAP'));
  const gained = new Map<string, number>();
  let flips = 0;
  for (const i of judged) {
    if (flips >= most) break;
    if (readMargin(logits, i) >= setting('CARB_GLO')) continue;
    const to = betterCode(ctx, shown, codeKey(codes[i] as string), colourOf(i));
    if (!to || (gained.get(to) ?? 0) >= setting('CARB_TCAP')) continue;
    codes[i] = to;
    gained.set(to, (gained.get(to) ?? 0) + 1);
    flips++;
  }
  return flips;
}

function learn(
  { setting }: EngineContext,
  { codes, logits }: Chart,
  agreeing: readonly number[],
  beads: ReadonlyMap<string, Rgb>,
  colourOf: (cell: number) => Rgb,
): Map<string, Shown> {
  const sure = agreeing.filter(
    (i) => readMargin(logits, i) >= setting('CARB_GFLOOR') && logits.emptiness[i] < EMPTY,
  );
  const fewest = setting('CARB_MINN');
  const samples = [...cellsByCode(codes, sure)].flatMap(([code, all]) => {
    if (all.length < fewest) return [];
    const surest = all
      .sort((a, b) => readMargin(logits, b) - readMargin(logits, a))
      .slice(0, Math.max(fewest, Math.ceil(setting('CARB_TOPFR') * all.length)))
      .map(colourOf);
    const channel = (at: 0 | 1 | 2) => median(surest.map((colour) => colour[at]));
    const seen: Rgb = [channel(0), channel(1), channel(2)];
    return [{ code, bead: beads.get(code) as Rgb, seen, surest }];
  });
  if (samples.length < FEWEST_CODES) return new Map();
  const onChart = fitCast(samples.map(({ bead, seen, surest }) => [bead, seen, Math.sqrt(surest.length)]));
  return new Map(
    samples.flatMap(({ code, bead, seen, surest }) => {
      const expected = onChart(bead);
      if (colourDistance(seen, expected) > setting('CARB_RESMAX')) return [];
      const stray = median(surest.map((colour) => colourDistance(colour, expected)));
      return [[code, { code, bead, expected, stray }]];
    }),
  );
}

/** How a picture changes colours, each channel by all three: the way of pairs that counts by weight. */
function fitCast(pairs: readonly (readonly [from: Rgb, to: Rgb, weight: number])[]): (colour: Rgb) => Rgb {
  const ways = ([0, 1, 2] as const).map((channel) => {
    const rows = Array.from({ length: 4 }, () => new Float64Array(5));
    for (const [from, to, weight] of pairs) {
      const terms = [...from, 1];
      for (const [i, term] of terms.entries()) {
        for (const [j, other] of terms.entries()) rows[i][j] += weight * term * other;
        rows[i][4] += weight * term * to[channel];
      }
    }
    for (const [i, row] of rows.entries()) row[i] += 0.001 * (row[i] || 1) + 1e-6;
    return solve(rows);
  });
  const along = (way: number[], [red, green, blue]: Rgb) =>
    way[0] * red + way[1] * green + way[2] * blue + way[3];
  return (colour) => [along(ways[0], colour), along(ways[1], colour), along(ways[2], colour)];
}

function betterCode(
  { setting }: EngineContext,
  shown: ReadonlyMap<string, Shown>,
  code: string,
  colour: Rgb,
): string | null {
  const own = shown.get(code);
  if (!own) return null;
  const others = [...shown.values()].flatMap((other) =>
    other === own ? [] : [[other.code, other.expected] as const],
  );
  const best = nearestTwo(others, (expected) => colourDistance(expected, colour));
  const other = best && shown.get(best.code);
  if (!other) return null;
  const margin = setting('CARB_MARGIN');
  const apart = colourDistance(colour, own.expected);
  const isTold =
    colourDistance(own.bead, other.bead) >= setting('CARB_REFD') &&
    colourDistance(own.expected, other.expected) >= setting('CARB_PD');
  const isStrange = apart > own.stray + margin && apart <= setting('CARB_DSMAX');
  const isAtHome =
    best.distance + margin < apart &&
    best.distance <= Math.min(setting('CARB_DMAX'), other.stray + setting('CARB_MBADD'));
  return isTold && isStrange && isAtHome ? other.code : null;
}

const WINDOW = { from: 9, size: 15 };
/** Print is a smaller part of the window than this leaves out. */
const BODY = 0.6;

/** The colour of a bead's body: the mean of those pixels in its middle that are most alike. */
function mainColour(cell: CellPatch): Rgb {
  const { from, size } = WINDOW;
  const pixels = Array.from({ length: size * size }, (_, at): Rgb => {
    const i = 3 * ((from + Math.floor(at / size)) * CELL + from + (at % size));
    return [cell[i], cell[i + 1], cell[i + 2]];
  });
  const each = (take: (values: number[]) => number, of: readonly Rgb[]): Rgb => [
    take(of.map(([red]) => red)),
    take(of.map(([, green]) => green)),
    take(of.map(([, , blue]) => blue)),
  ];
  // Of an odd number of values the middle one and the next, as the thresholds were set with.
  const middle = each((values) => {
    const sorted = values.sort((a, b) => a - b);
    return (sorted[sorted.length >> 1] + sorted[(sorted.length >> 1) + 1]) / 2;
  }, pixels);
  const most = Math.round(BODY * pixels.length);
  const strays = pixels.map((pixel) => colourDistance(pixel, middle));
  const limit = strays.toSorted((a, b) => a - b)[most - 1];
  return each(mean, pixels.filter((_, i) => strays[i] <= limit).slice(0, most));
}
