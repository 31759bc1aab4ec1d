import { cropPlace, isPlain } from '../../cells/crop.ts';
import { topProbability } from '../../cells/logits.ts';
import {
  blankProbability,
  type CellScores,
  codeOf,
  LETTER_CLASSES,
  NUMBER_CLASSES,
  scoreCells,
} from '../../cells/model.ts';
import { CELL, cellMedian } from '../../cells/patch.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import { boxSize, type PixelBox } from '../../glyph/ink.ts';
import { cutOut } from '../../image/cut.ts';
import { distinctPatches } from '../../image/same-patches.ts';
import type { CellPatch, GridGeometry } from '../../image/types.ts';
import { ppCropKey } from '../../text/crop-readers.ts';
import { ppRecVariants } from '../../text/read.ts';
import { logLine } from '../progress.ts';
import type { PhoneRun } from '../state.ts';
import { firstsAlike } from './alike.ts';
import { type Cell, cellBox } from './print.ts';

const NOTHING: OcrRead = { text: '', conf: 0 };
/** What a phone takes in one message. */
const BOXES_AT_ONCE = 32;

/** Reads the codes printed in some cells, each place of the picture once in an attempt; where none is, there's no text. */
export async function readCells(
  ctx: EngineContext,
  run: PhoneRun,
  lattice: GridGeometry,
  cells: readonly Cell[],
): Promise<OcrRead[]> {
  const { cellReads, picture, sessions } = run;
  const boxes = cells.map((cell) => cellBox(picture, lattice, cell));
  const missing = new Map<string, { box: PixelBox; cell: Cell }>();
  for (const [i, box] of boxes.entries()) {
    if (!box) continue;
    const isKnown = cellReads.cache.has(ppCropKey(box)) || missing.has(ppCropKey(box));
    cellReads[isKnown ? 'hit' : 'miss']++;
    if (!isKnown) missing.set(ppCropKey(box), { box, cell: cells[i] });
  }
  const wanted = [...missing.values()];
  const reads = sessions.cell
    ? await readByCellModel(
        sessions.cell,
        wanted.map(({ cell: { column, row } }) => cropPlace(picture, lattice, column, row)),
      )
    : await readDistinct(
        ctx,
        run,
        wanted.map(({ box }) => box),
      );
  for (const [i, key] of [...missing.keys()].entries()) cellReads.cache.set(key, reads[i]);
  return boxes.map((box) => (box && cellReads.cache.get(ppCropKey(box))) ?? NOTHING);
}

/** More take a phone more memory, and no less time. */
const PATCHES_AT_ONCE = 64;

/** From there on a reading also holds for cells that look the same. */
const SURE = 0.9;

interface ModelRead {
  read: OcrRead;
  isSure: boolean;
}

/** Much quicker than reading texts, and better with small ones. */
async function readByCellModel(model: ModelSession, patches: readonly CellPatch[]): Promise<OcrRead[]> {
  const reads = patches.map(() => NOTHING);
  const printed = [...patches.keys()].filter((i) => !isPlain(patches[i], cellMedian(patches[i])));
  const firsts = firstsAlike(printed.map((i) => patches[i])).map((first) => printed[first]);
  const seen = new Map<number, ModelRead>();
  const look = async (cells: readonly number[]) => {
    const found = await scoredReads(
      model,
      cells.map((i) => patches[i]),
    );
    for (const [at, i] of cells.entries()) seen.set(i, found[at]);
  };
  await look([...new Set(firsts)]);
  await look(printed.filter((i, at) => !seen.has(i) && !seen.get(firsts[at])?.isSure));
  for (const [at, i] of printed.entries()) reads[i] = (seen.get(i) ?? seen.get(firsts[at]))?.read ?? NOTHING;
  return reads;
}

async function scoredReads(model: ModelSession, patches: readonly CellPatch[]): Promise<ModelRead[]> {
  const reads: ModelRead[] = [];
  for (let start = 0; start < patches.length; start += PATCHES_AT_ONCE) {
    const part = patches.slice(start, start + PATCHES_AT_ONCE);
    const scores = await scoreCells(model, part, CELL);
    reads.push(...part.map((_, cell) => readOf(scores, cell)));
  }
  return reads;
}

function readOf(scores: CellScores, cell: number): ModelRead {
  const blank = blankProbability(scores, cell) ?? 0;
  if (blank >= 0.5) return { read: NOTHING, isSure: blank >= SURE };
  const letter = topProbability(scores.letter, cell * LETTER_CLASSES, LETTER_CLASSES);
  const number = topProbability(scores.num, cell * NUMBER_CLASSES, NUMBER_CLASSES);
  const conf = Math.min(letter, number);
  return { read: { text: codeOf(scores, cell), conf }, isSure: Math.min(conf, 1 - blank) >= SURE };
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
