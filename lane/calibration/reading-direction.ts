import { cropCell, cropCode } from '../cells/crop.ts';
import { readMargin } from '../cells/logits.ts';
import { blankProbability, scoreCells } from '../cells/model.ts';
import { CELL } from '../cells/patch.ts';
import { SAMPLE, samplePrinted } from '../cells/sample.ts';
import type { ModelSession } from '../core/sessions.ts';
import { quarterTurned } from '../image/quarter-turn.ts';
import type { CellPatch, GridGeometry, PixelImage } from '../image/types.ts';
import { brightnessOf, settleLattice } from '../lattice/settle.ts';
import { mean } from '../math/numeric.ts';

/** Codes that stand upright are read with leads beyond this, nearly all others with less. */
const UPRIGHT = 5.5;
/** No chart upside down comes near this on average, though some codes read as others then, C18 as B10. */
const SURELY_UPRIGHT = 8;
/** Where so many codes are read clearly, they stand in the middle of their cells, and are large enough. */
export const CLEAR = 0.9;
/** The lattice may take in a table or a legend, so that only some of the cells hold a code. */
const SOME = 0.4;
const CLEARER = 1.5;

/** By how many quarters a picture has to be turned clockwise for its codes to stand upright; 0 when none are found. */
export async function quartersToUpright(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<number> {
  const quarters = await clearestQuarters(model, image, loc);
  if (quarters !== null) return quarters;
  // Codes that their cells cut a little can't be read whichever way up they stand.
  return (await clearestQuarters(model, image, settleLattice(brightnessOf(image), loc))) ?? 0;
}

/** Null when the codes are clear no way up. */
async function clearestQuarters(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<number | null> {
  const cells = samplePrinted(loc.cols, loc.rows, (i) => cropCell(image, loc, i));
  if (cells.length < SAMPLE / 4) return 0;
  const leads: number[] = [];
  for (let quarters = 0; quarters < 4; quarters++) {
    const turned = cells.map((rgb) => quarterTurned({ rgb, w: CELL, h: CELL }, quarters).rgb);
    leads.push(mean(await readingLeads(model, turned)));
    if (leads[0] > SURELY_UPRIGHT) return 0;
  }
  const clearest = Math.max(...leads);
  if (clearest <= SOME * UPRIGHT) return null;
  return clearest > CLEARER * leads[0] ? leads.indexOf(clearest) : 0;
}

/** How clearly a lattice's codes can be read, up to 1: cells that are cut askew lose parts of theirs. */
export async function readingClearness(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<number> {
  const cells = samplePrinted(loc.cols, loc.rows, (i) => cropCode(image, loc, i));
  if (!cells.length) return 0;
  const leads = await readingLeads(model, cells);
  return leads.reduce((sum, lead) => sum + Math.min(1, lead / UPRIGHT), 0) / leads.length;
}

async function readingLeads(model: ModelSession, cells: readonly CellPatch[]): Promise<number[]> {
  const scores = await scoreCells(model, cells, CELL);
  return cells.map((_, i) =>
    (blankProbability(scores, i) ?? 0) < 0.5 ? readMargin(scores.letter, scores.num, i) : 0,
  );
}
