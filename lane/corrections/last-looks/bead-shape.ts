/*
 * Scores how much each cell resembles bare paper, clears the codes of cells that score high, and
 * can then give codes to blank cells that score low. Both steps share one set of scores, and
 * clearing comes first so that wrongly coded paper doesn't shape the colours used for filling.
 * Those colours start from the key, shift with the chart's cast and settle on the cells that hold
 * each code. `codes` is changed in place, so the key is recounted afterwards.
 */
import type { CellCodes } from '../../cells/cell-codes.ts';
import { CELL } from '../../cells/patch.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { openExtraModel } from '../../core/model-sessions.ts';
import { toPlanes } from '../../image/planes.ts';
import type { CellPatch } from '../../image/types.ts';
import type { LegendState } from '../../legend/legend.ts';
import { anchorsOf, commonColour, FEWEST_ANCHORS, followCast, recountUnprinted } from './anchors.ts';

const BATCH = 256;
/** When more than this share of the cells would be emptied, the chart is one that the model doesn't know. */
const MOST_EMPTIED = 0.4;
const NEAR = 30;
const ENOUGH = 20;

interface Shapes {
  codes: CellCodes;
  colours: readonly Rgb[];
  cells: readonly CellPatch[];
  cols: number;
  rows: number;
}

/** Has a model that knows beads from bare paper by their shape empty cells without one, and fill those with one. */
export async function judgeByShape(ctx: EngineContext, shapes: Shapes, legend: LegendState): Promise<void> {
  const { setting } = ctx;
  if (!setting('BEAD_VETO')) return;
  const { codes } = shapes;
  const bare = await paperLikeness(ctx, shapes.cells.slice(0, codes.length));
  const emptied = [...codes.keys()].filter((i) => codes[i] !== null && bare[i] >= setting('BEAD_VETO_P'));
  // Nothing has been written yet, so leaving here also skips the filling. Blank cells count in the
  // total: of 1000 cells, 400 may be emptied but not 401.
  if (emptied.length > MOST_EMPTIED * bare.length) return;
  for (const i of emptied) codes[i] = null;
  const filled = setting('BEAD_FILL') ? fillBeads(ctx, shapes, bare, legend) : 0;
  if (emptied.length || filled) recountUnprinted(legend, codes);
}

/** How surely each cell holds no bead, 0 to 1. */
async function paperLikeness(ctx: EngineContext, cells: readonly CellPatch[]): Promise<Float32Array> {
  const model = await openExtraModel(ctx, 'beadShape', ctx.setting('BEAD_VETO_MODEL'));
  const bare = new Float32Array(cells.length);
  for (let start = 0; start < cells.length; start += BATCH) {
    const { bead } = await model.run({ img: toPlanes(cells.slice(start, start + BATCH), CELL) });
    for (let j = 0; 2 * j < bead.data.length; j++) {
      // Softmax of a pair of scores, giving the second one's share: 0 and 2 make 1 / (1 + e^-2),
      // about 0.88.
      bare[start + j] = 1 / (1 + Math.exp(bead.data[2 * j] - bead.data[2 * j + 1]));
    }
  }
  return bare;
}

/** White beads may be found too: their shape tells them from paper, which their colour can't. */
function fillBeads(
  { setting }: EngineContext,
  { codes, colours, cols, rows }: Shapes,
  bare: Float32Array,
  legend: LegendState,
): number {
  const anchors = anchorsOf(legend);
  if (anchors.size < FEWEST_ANCHORS) return 0;
  followCast(anchors, codes, colours);
  for (const [code, anchor] of anchors) {
    const own = colours.filter(
      (colour, i) =>
        codes[i] !== null &&
        codeKey(codes[i]) === code &&
        bare[i] < 0.5 &&
        colourDistance(colour, anchor.colour) < NEAR,
    );
    // With fewer than 20 such cells the colour from the key stays, shifted or not.
    anchor.colour = commonColour(own, ENOUGH) ?? anchor.colour;
  }
  const known = [...anchors].map(([code, { colour }]) => [code, colour] as const);
  const isPassed = (i: number) =>
    setting('BF_EDGE') && (i < cols || i >= (rows - 1) * cols || i % cols === 0 || i % cols === cols - 1);
  const found = codes.flatMap((code, i) => {
    if (code !== null || bare[i] > setting('BF_PB') || isPassed(i)) return [];
    const best = nearestTwo(known, (colour) => colourDistance(colour, colours[i]));
    // Near isn't enough: distances of 10 and 13 leave a gap of 3, which fails if BF_MG is larger.
    const isClear =
      best && best.distance <= setting('BF_D') && best.second - best.distance >= setting('BF_MG');
    return isClear ? [[i, best.code] as const] : [];
  });
  // Finds are gathered before any is written, so too many of them leave `codes` as it was.
  if (found.length > setting('BF_FUSE') * codes.length) return 0;
  for (const [i, code] of found) codes[i] = code;
  return found.length;
}
