import type { CellCodes } from '../../cells/cell-codes.ts';
import { type CellLogits, readMargin } from '../../cells/logits.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { luma601 } from '../../image/luma.ts';
import type { LegendState } from '../../legend/legend.ts';
import { insists } from '../print-scores.ts';
import type { ReadCells } from '../redecode.ts';
import {
  type Anchor,
  anchorsOf,
  commonColour,
  FEWEST_ANCHORS,
  followCast,
  followCells,
  isWhite,
  recountUnprinted,
} from './anchors.ts';

const BRIGHT = 150;
/** No white bead is darker. */
const DARK = 190;
/** A cell that is nearer to the paper than to its code's colour by so much holds no bead. */
const PAPER_LEAD = 15;
const SURELY_EMPTY = 0.99;
const NEARLY_ALL = 0.9;
/** When more than this share of the cells would change, the colours are what is wrong. */
const MOST_CHANGED = 0.25;

/**
 * Holds every cell's colour against those of the key: beads whose colour contradicts their code take the code that they
 * clearly look like, paper with a code loses it, and empty cells that clearly show a bead get its code.
 */
export function judgeByColour(ctx: EngineContext, cells: ReadCells, legend: LegendState): number {
  const { codes, colours } = cells;
  const anchors = anchorsOf(legend);
  if (!ctx.setting('GRID_COLOR_ARB') || anchors.size < FEWEST_ANCHORS) return 0;
  followCast(anchors, codes, colours);
  followCells(anchors, codes, colours);
  const paper = commonColour(
    colours.filter((colour, i) => codes[i] === null && Math.min(...colour) > BRIGHT),
  );
  const beads = colours.filter((_, i) => codes[i] !== null);
  const isOnPaper = (colour: Rgb) => paper !== null && colourDistance(colour, paper) < PAPER_LEAD;
  // Codes printed on bare paper have no colours that could contradict them.
  if (beads.filter(isOnPaper).length >= NEARLY_ALL * beads.length) return 0;
  const judged = codes.map((code, i) => {
    const own = code === null ? undefined : anchors.get(codeKey(code));
    if (code !== null) return own ? judgeBead(ctx, { cells, anchors, paper }, i, code, own) : code;
    return showsPrint(cells.logits, i) ? beadIn(ctx, anchors, paper, colours[i]) : null;
  });
  const changed = judged.filter((code, i) => code !== codes[i]).length;
  if (!changed || changed > MOST_CHANGED * codes.length) return 0;
  replace(codes, judged);
  recountUnprinted(legend, codes);
  return changed;
}

export function replace(codes: CellCodes, by: CellCodes): void {
  for (const [i, code] of by.entries()) codes[i] = code;
}

interface Colours {
  cells: ReadCells;
  anchors: ReadonlyMap<string, Anchor>;
  paper: Rgb | null;
}

function judgeBead(
  ctx: EngineContext,
  { cells, anchors, paper }: Colours,
  i: number,
  code: string,
  { colour: own }: Anchor,
): string | null {
  const { setting } = ctx;
  const colour = cells.colours[i];
  const { logits } = cells;
  const isRead = logits !== null && readMargin(logits, i) > setting('CD_APPEAL_MARGIN');
  if (isWhite(own) && luma601(...colour) < DARK && !isRead) return null;
  const apart = colourDistance(colour, own);
  if (apart <= setting('GCA_VD')) return code;
  const others = [...anchors].flatMap(([other, anchor]) =>
    other === codeKey(code) ? [] : [[other, anchor.colour] as const],
  );
  const best = nearestTwo(others, (anchor) => colourDistance(anchor, colour));
  const isClear = best && best.distance <= setting('GCA_FD') && apart - best.distance >= setting('GCA_MG');
  if (isClear && !isWhite(anchors.get(best.code)?.colour as Rgb)) {
    return insists(ctx, cells.logits, i, codeKey(code), best.code) ? code : best.code;
  }
  return paper && !isRead && colourDistance(colour, paper) + PAPER_LEAD < apart ? null : code;
}

/** Where beads carry their codes, a cell without any print holds none, whatever shade its paper has. */
const showsPrint = (logits: CellLogits | null, i: number): boolean =>
  !logits || (logits.emptiness[i] < SURELY_EMPTY && readMargin(logits, i) > 0);

/** Less colour than this a shadow or a screen gives to paper, too. */
const COLOURFUL = 25;

/** The bead that an empty cell clearly shows. White and grey ones look like paper. */
function beadIn(
  { setting }: EngineContext,
  anchors: ReadonlyMap<string, Anchor>,
  paper: Rgb | null,
  colour: Rgb,
): string | null {
  if (Math.max(...colour) - Math.min(...colour) < COLOURFUL) return null;
  const known = [...anchors].map(([code, anchor]) => [code, anchor.colour] as const);
  const best = nearestTwo(known, (anchor) => colourDistance(anchor, colour));
  if (!best || isWhite(anchors.get(best.code)?.colour as Rgb)) return null;
  const isPaper = paper && colourDistance(colour, paper) <= setting('GCA_PAPD');
  const isClear = best.distance <= setting('GCA_FILLD') && best.second - best.distance >= setting('GCA_FMG');
  return isClear && !isPaper ? best.code : null;
}
