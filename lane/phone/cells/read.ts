import { cropPlace } from '../../cells/crop.ts';
import { topProbability } from '../../cells/logits.ts';
import { blankProbability, codeOf, LETTER_CLASSES, NUMBER_CLASSES, scoreCells } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import { boxSize, type PixelBox } from '../../glyph/ink.ts';
import { cutOut } from '../../image/cut.ts';
import { distinctPatches } from '../../image/same-patches.ts';
import type { GridGeometry, PixelImage } from '../../image/types.ts';
import { ppCropKey } from '../../text/crop-readers.ts';
import { ppRecVariants } from '../../text/read.ts';
import { logLine } from '../progress.ts';
import type { PhoneRun } from '../state.ts';
import { type Cell, cellBox } from './print.ts';

const NOTHING: OcrRead = { text: '', conf: 0 };
/** What a phone takes in one message. */
const BOXES_AT_ONCE = 32;

/** Reads the codes printed in some cells; one that can't be read has no text. */
export const readCells = (
  ctx: EngineContext,
  run: PhoneRun,
  lattice: GridGeometry,
  cells: readonly Cell[],
): Promise<OcrRead[]> =>
  run.sessions.cell
    ? readByCellModel(run.sessions.cell, run.picture, lattice, cells)
    : readAsTexts(ctx, run, lattice, cells);

/** Much quicker than reading texts, and better with small ones. */
async function readByCellModel(
  model: ModelSession,
  picture: PixelImage,
  lattice: GridGeometry,
  cells: readonly Cell[],
): Promise<OcrRead[]> {
  if (!cells.length) return [];
  const patches = cells.map(({ column, row }) => cropPlace(picture, lattice, column, row));
  const scores = await scoreCells(model, patches, CELL);
  return cells.map((_, i) => {
    if ((blankProbability(scores, i) ?? 0) >= 0.5) return NOTHING;
    const letter = topProbability(scores.letter, i * LETTER_CLASSES, LETTER_CLASSES);
    const number = topProbability(scores.num, i * NUMBER_CLASSES, NUMBER_CLASSES);
    return { text: codeOf(scores, i), conf: Math.min(letter, number) };
  });
}

/** Each place of the picture is read once in an attempt. */
async function readAsTexts(
  ctx: EngineContext,
  run: PhoneRun,
  lattice: GridGeometry,
  cells: readonly Cell[],
): Promise<OcrRead[]> {
  const { cellReads, picture } = run;
  const boxes = cells.map((cell) => cellBox(picture, lattice, cell));
  const missing = new Map<string, PixelBox>();
  for (const box of boxes) {
    if (!box) continue;
    const isKnown = cellReads.cache.has(ppCropKey(box)) || missing.has(ppCropKey(box));
    if (isKnown) cellReads.hit++;
    else {
      cellReads.miss++;
      missing.set(ppCropKey(box), box);
    }
  }
  const reads = await readDistinct(ctx, run, [...missing.values()]);
  for (const [i, key] of [...missing.keys()].entries()) cellReads.cache.set(key, reads[i]);
  return boxes.map((box) => (box && cellReads.cache.get(ppCropKey(box))) ?? NOTHING);
}

/** On charts saved without loss many cells are the same to the pixel. */
async function readDistinct(
  ctx: EngineContext,
  run: PhoneRun,
  boxes: readonly PixelBox[],
): Promise<OcrRead[]> {
  const { patches, places } = distinctPatches(
    boxes.map((box) => {
      const { w, h } = boxSize(box);
      return cutOut(run.picture, box.x0, box.y0, w, h).rgb;
    }),
  );
  const firsts = patches.map((_, place) => boxes[places.indexOf(place)]);
  const reads: OcrRead[] = [];
  for (let start = 0; start < firsts.length; start += BOXES_AT_ONCE) {
    reads.push(...(await readBoxes(ctx, run, firsts.slice(start, start + BOXES_AT_ONCE))));
  }
  return [...places].map((place) => reads[place]);
}

async function readBoxes(ctx: EngineContext, run: PhoneRun, boxes: readonly PixelBox[]): Promise<OcrRead[]> {
  const { sessions, options, vocab, picture } = run;
  const { ppRec } = sessions;
  const native = ctx.setting('VOZAZO_GRID_COORD') ? options.nativeReadBoxes : undefined;
  const reads = await native?.(boxes, ppRec?.handle).catch((error) => {
    logLine(ctx, `cells: ${error}`);
    return null;
  });
  if (reads?.length === boxes.length && reads.every(({ conf }) => Number.isFinite(conf))) return reads;
  if (!ppRec) return boxes.map(() => NOTHING);
  return ppRecVariants(ppRec, vocab, picture.rgb, picture.w, boxes, [false]).catch((error) => {
    logLine(ctx, `cells: ${error}`);
    return boxes.map(() => NOTHING);
  });
}
