import { areOneColour, CELL, cellMedian } from '../cells/patch.ts';
import { SAMPLE } from '../cells/sample.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { quarterTurned } from '../image/quarter-turn.ts';
import type { PixelImage } from '../image/types.ts';
import { brightnessOf, settleLattice } from '../lattice/settle.ts';
import { mean } from '../math/numeric.ts';
import { readingLeads, sampleCodes, UPRIGHT } from './code-clearness.ts';

/** No chart upside down comes near this on average, though some codes read as others then, C18 as B10. */
const SURELY_UPRIGHT = 8;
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
  const { cells, leads } = await sampleCodes(model, image, { ...loc, codeMargin: 0 });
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
