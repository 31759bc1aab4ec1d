import { scoreAlike } from '../cells/alike.ts';
import { cropCode } from '../cells/crop.ts';
import { readMargin } from '../cells/logits.ts';
import { blankProbability } from '../cells/model.ts';
import { areOneColour, CELL, cellMedian } from '../cells/patch.ts';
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
const CLEARER = 1.35;
/** Few save a chart on its side or upside down. */
const TWICE = 2;
/** Codes too small or blurred to be read look a little like some others, but far less so when they don't stand upright. */
const HARDLY_ANY = 0.1;
const MUCH_CLEARER = 4;

/** By how many quarters a picture has to be turned clockwise for its codes to stand upright; 0 when none are found. */
export async function quartersToUpright(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<number> {
  const quarters = await clearestQuarters(model, image, loc, SOME, isPhoto);
  if (quarters !== null) return quarters;
  // Codes that their cells cut a little can't be read whichever way up they stand.
  const settled = settleLattice(brightnessOf(image), loc);
  return (await clearestQuarters(model, image, settled, isPhoto ? HARDLY_ANY : SOME, isPhoto)) ?? 0;
}

/** Null when no way up so large a share of the codes is clear. */
async function clearestQuarters(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  share: number,
  isPhoto: boolean,
): Promise<number | null> {
  const { cells, leads } = await lookAt(model, image, { ...loc, codeMargin: 0 });
  if (cells.length < SAMPLE / 4 || mean(leads) > SURELY_UPRIGHT) return 0;
  // A single code may look like another one when it is turned, however often it stands there.
  if (!isPhoto && areOneColour(cells.map((cell) => cellMedian(cell)))) return 0;
  const means = [mean(leads)];
  for (let quarters = 1; quarters < 4; quarters++) {
    const turned = cells.map((rgb) => quarterTurned({ rgb, w: CELL, h: CELL }, quarters).rgb);
    means.push(mean(await readingLeads(model, turned)));
  }
  const clearest = Math.max(...means);
  if (clearest <= share * UPRIGHT) return null;
  const enough = clearest <= SOME * UPRIGHT ? MUCH_CLEARER : isPhoto ? CLEARER : TWICE;
  return clearest > enough * means[0] ? means.indexOf(clearest) : 0;
}

/** How clearly a lattice's codes can be read, up to 1: cells that are cut askew lose parts of theirs. */
export async function readingClearness(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<number> {
  const { leads } = await lookAt(model, image, loc);
  return leads.length && leads.reduce((sum, lead) => sum + Math.min(1, lead / UPRIGHT), 0) / leads.length;
}

/** By how much the codes of a lattice lead on average: where all can be read, it tells which are nearer to their cells' middle. */
export async function readingLead(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  most = SAMPLE,
): Promise<number> {
  const { leads } = await lookAt(model, image, loc, most);
  return leads.length && mean(leads);
}

/** Some of a lattice's printed cells, and by how much their codes lead. */
interface Look {
  cells: CellPatch[];
  leads: number[];
}

/** Several steps look at the same lattice one after the other. */
const known = new WeakMap<Uint8Array, Map<string, Look>>();

async function lookAt(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  most = SAMPLE,
): Promise<Look> {
  const { originX, originY, pitchX, pitchY, cols, rows, codeMargin = 0, codeDrift, codeShift } = loc;
  const key = [originX, originY, pitchX, pitchY, cols, rows, codeMargin, codeDrift, codeShift, most].join();
  const looks = known.get(image.rgb) ?? new Map<string, Look>();
  known.set(image.rgb, looks);
  const last = looks.get(key);
  if (last) return last;
  const cells = samplePrinted(cols, rows, (i) => cropCode(image, loc, i), most);
  const look = { cells, leads: cells.length ? await readingLeads(model, cells) : [] };
  looks.set(key, look);
  return look;
}

async function readingLeads(model: ModelSession, cells: readonly CellPatch[]): Promise<number[]> {
  const scores = await scoreAlike(model, cells);
  return cells.map((_, i) =>
    (blankProbability(scores, i) ?? 0) < 0.5 ? readMargin(scores.letter, scores.num, i) : 0,
  );
}
