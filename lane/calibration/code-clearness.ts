import { scoreAlike } from '../cells/alike.ts';
import { cropCode } from '../cells/crop.ts';
import { readMargin } from '../cells/logits.ts';
import { blankProbability } from '../cells/model.ts';
import { SAMPLE, samplePrinted } from '../cells/sample.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { onceAPicture } from '../image/once-a-picture.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { mean } from '../math/numeric.ts';

/** Codes that stand upright are read with leads beyond this, nearly all others with less. */
export const UPRIGHT = 5.5;
/** Where so many codes are read clearly, they stand in the middle of their cells, and are large enough. */
export const CLEAR = 0.9;

/** How clearly a lattice's codes can be read, up to 1: cells that are cut askew lose parts of theirs. */
export async function readingClearness(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<number> {
  const { leads } = await sampleCodes(model, image, loc);
  return clearnessOf(leads);
}

const clearnessOf = (leads: readonly number[]): number =>
  leads.length && mean(leads.map((lead) => Math.min(1, lead / UPRIGHT)));

/** By how much clearer the codes in the same cells can be read on one picture than on another. */
export async function clearerBy(
  model: ModelSession,
  image: PixelImage,
  other: PixelImage,
  loc: GridGeometry,
): Promise<number> {
  const places = new Map<CellPatch, number>();
  const cells = samplePrinted(loc.cols, loc.rows, (i) => {
    const cell = cropCode(image, loc, i);
    places.set(cell, i);
    return cell;
  });
  const same = cells.map((cell) => cropCode(other, loc, places.get(cell) ?? 0));
  return clearnessOf(await readingLeads(model, cells)) - clearnessOf(await readingLeads(model, same));
}

/** By how much the codes of a lattice lead on average: where all can be read, it tells which are nearer to their cells' middle. */
export async function readingLead(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  most = SAMPLE,
): Promise<number> {
  const { leads } = await sampleCodes(model, image, loc, most);
  return leads.length && mean(leads);
}

/** Some of a lattice's printed cells, and by how much their codes lead. */
interface Look {
  cells: CellPatch[];
  leads: number[];
}

/** By lattice. */
const looksAt = onceAPicture(() => new Map<string, Look>());

export async function sampleCodes(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  most = SAMPLE,
): Promise<Look> {
  const { originX, originY, pitchX, pitchY, cols, rows, codeMargin = 0, codeDrift, codeShift } = loc;
  const key = [originX, originY, pitchX, pitchY, cols, rows, codeMargin, codeDrift, codeShift, most].join();
  const looks = looksAt(image);
  const last = looks.get(key);
  if (last) return last;
  const cells = samplePrinted(cols, rows, (i) => cropCode(image, loc, i), most);
  const look = { cells, leads: cells.length ? await readingLeads(model, cells) : [] };
  looks.set(key, look);
  return look;
}

export async function readingLeads(model: ModelSession, cells: readonly CellPatch[]): Promise<number[]> {
  const scores = await scoreAlike(model, cells);
  return cells.map((_, i) => ((blankProbability(scores, i) ?? 0) < 0.5 ? readMargin(scores, i) : 0));
}
