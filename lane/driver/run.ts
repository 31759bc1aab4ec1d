import type { EngineContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { type GridGeometry, scaled } from '../geometry/lattice.ts';
import { brightened } from '../image/brighten.ts';
import { decodeImage } from '../image/decode.ts';
import type { Tilt } from '../image/lean.ts';
import { latticeStraightened } from '../image/straighten.ts';
import type { RgbImage } from '../image/types.ts';
import type { LaneFullResult } from '../phone/result.ts';
import type { ThinResult } from '../phone/thin/run.ts';
import type { RecognitionResult } from '../result.ts';
import { type Opened, readLongPage } from './long-screenshot.ts';
import { type Reading, readPicture, type Stage } from './reading.ts';
import { readAppKey, readLowerKey, renameMisread } from './stages/app-legend.ts';
import { bottomStrip } from './stages/bottom-strip.ts';
import { cellRead } from './stages/cell-read.ts';
import {
  addUnquantified,
  backfill,
  doubtQuantities,
  proveKeys,
  prune,
  tidyGrid,
} from './stages/check-key.ts';
import { addChipKeys, sweepOrphans } from './stages/chip-keys.ts';
import { readChipQuantities, settlePrinted } from './stages/chip-quantities.ts';
import { colourList } from './stages/colour-list.ts';
import {
  arbitrate,
  crossValidate,
  guardSum,
  recountByColour,
  sweepPhantoms,
} from './stages/correct-by-colour.ts';
import { alignCounts, decodeWithinKey, matchInk, refresh, remap } from './stages/correct-by-key.ts';
import { noteDeclared } from './stages/declared-key.ts';
import { geometry } from './stages/geometry.ts';
import { countRouted, gridLegend } from './stages/grid-legend.ts';
import {
  abandoned,
  beadShape,
  capsuleKeys,
  colourReferee,
  gridColour,
  inkRescue,
  keyTotal,
  purity,
  secondTrim,
  smallCells,
  strokes,
  titleTotal,
  unattested,
  watermarkPocket,
} from './stages/last-looks.ts';
import { legendRead } from './stages/legend-read.ts';
import { readAgain } from './stages/read-again.ts';
import { decideRoute } from './stages/route.ts';
import { findTilt, standUpright, straightened } from './stages/straighten.ts';
import { stripEmbed } from './stages/strip-embed.ts';
import { rereadAsText, reviewKey } from './stages/text-review.ts';
import type { RunMarks } from './state.ts';
import { readFast } from './thin-route.ts';

type Stages = Readonly<Record<string, Stage>>;

/** What is read off the picture, in this order. A stage's name tells who brought a code or changed a cell. */
export const READING: Stages = {
  'colour-list': colourList,
  geometry,
  'cell-read': cellRead,
  legend: legendRead,
  'strip-embed': stripEmbed,
  'bottom-strip': bottomStrip,
  declared: noteDeclared,
  route: decideRoute,
  appstyle: readAppKey,
  'appstyle-rename': renameMisread,
  'grid-synth': gridLegend,
  'routed-synth': countRouted,
};

/** How the grid and the chart's key then correct each other. Switches know two of the stages as `carb` and `obf`. */
export const CORRECTIONS: Stages = {
  redecode: decodeWithinKey,
  remap,
  'lower-key': readLowerKey,
  refresh,
  ink: matchInk,
  align: alignCounts,
  capsules: capsuleKeys,
  recount: recountByColour,
  phantom: sweepPhantoms,
  carb: crossValidate,
  guard: guardSum,
  arbitration: arbitrate,
  doubt: doubtQuantities,
  obf: backfill,
  prune,
  prove: proveKeys,
  unquantified: addUnquantified,
  'chip-keys': addChipKeys,
  orphans: sweepOrphans,
  referee: colourReferee,
  'read-again': readAgain,
  tidy: tidyGrid,
  chips: readChipQuantities,
  purity,
  'second-trim': secondTrim,
  unattested,
  'grid-colour': gridColour,
  strokes,
  'small-cells': smallCells,
  'bead-shape': beadShape,
  'ink-rescue': inkRescue,
  abandoned,
  'watermark-pocket': watermarkPocket,
  printed: settlePrinted,
  'text-review': reviewKey,
  'text-reread': rereadAsText,
  'title-total': titleTotal,
  'key-total': keyTotal,
};

/**
 * Reads an uploaded chart. With `geomOverride`, a lattice in the uploaded picture's pixels, the grid is taken as given.
 * Rejects when a model that no chart can do without is missing, and when the file is no picture.
 */
export async function recognize(
  engine: EngineContext,
  imgBuf: Uint8Array,
  geomOverride?: GridGeometry | null,
): Promise<RecognitionResult | LaneFullResult | ThinResult> {
  const fast = geomOverride ? null : await readFast(engine, imgBuf);
  return fast ?? (await recognizeOpenly(engine, imgBuf, geomOverride)).answer;
}

/** Like `recognize`, with the run's record beside its answer for whoever has to judge how good that is. */
export async function recognizeOpenly(
  engine: EngineContext,
  imgBuf: Uint8Array,
  geomOverride: GridGeometry | null = null,
  stages: Stages = { ...READING, ...CORRECTIONS },
): Promise<Reading> {
  const t0 = engine.host.now();
  // A pitch without a size is no lattice, yet whoever gives one saw lines.
  const marks: RunMarks = geomOverride && geomOverride.pitchX > 0 ? { byLines: true } : {};
  const opened = await openPicture(engine, imgBuf, geomOverride);
  return readLongPage(engine, opened, async (part) =>
    readPicture(engine, stages, { ...(await setUpright(engine, part)), marks, t0 }),
  );
}

/** A person lays the lattice on the picture as it is, also when that was photographed on its side. */
async function setUpright(engine: EngineContext, { picture, given }: Opened): Promise<Opened> {
  if (!given) return { picture, given };
  const { cell } = await getSessions(engine);
  const upright = await standUpright(cell, picture, given);
  return { picture: upright.picture, given: upright.loc };
}

/** An uploaded picture, set upright, and a lattice of its pixels where that lies then. */
export async function openPicture(
  engine: EngineContext,
  imgBuf: Uint8Array,
  lattice: GridGeometry | null,
): Promise<Opened> {
  engine.host.progress?.({ stage: 'prep' });
  await getSessions(engine);
  const image = brightened(await decodeImage(engine, imgBuf));
  const tilt = findTilt(image);
  const picture = { ...image, taken: null, ...(tilt && straightened(image, tilt)), file: imgBuf };
  return { picture, given: lattice && latticeIn(image, tilt, lattice) };
}

/** A lattice from outside in the pixels of the straightened picture; null when it can't be one. */
function latticeIn(image: RgbImage, tilt: Tilt | null, given: GridGeometry): GridGeometry | null {
  const { pitchX, pitchY, cols, rows } = given;
  if (!(pitchX > 0 && pitchY > 0 && cols > 0 && rows > 0)) return null;
  const lattice = {
    ...scaled(given, image.scale),
    // Counts from outside may be fractions.
    cols: Math.max(1, Math.trunc(cols)),
    rows: Math.max(1, Math.trunc(rows)),
  };
  return tilt ? latticeStraightened(lattice, tilt, image) : lattice;
}
