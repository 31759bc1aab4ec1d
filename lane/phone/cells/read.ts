import { cropCodeIn } from '../../cells/crop.ts';
import type { EngineContext } from '../../core/context.ts';
import type { OcrRead } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { cropped } from '../../image/cut.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { distinctPatches } from '../../image/same-patches.ts';
import { boxKey } from '../../text/crop-readers.ts';
import { readAtScales } from '../../text/read.ts';
import { logLine } from '../progress.ts';
import type { PhoneRun } from '../state.ts';
import { NOTHING, readByModel } from './by-model.ts';
import { type Cell, cellBox } from './print.ts';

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
    const isKnown = cellReads.cache.has(boxKey(box)) || missing.has(boxKey(box));
    cellReads[isKnown ? 'hit' : 'miss']++;
    if (!isKnown) missing.set(boxKey(box), { box, cell: cells[i] });
  }
  const wanted = [...missing.values()];
  const reads = sessions.cell
    ? await readByModel(
        sessions.cell,
        wanted.map(({ cell: { column, row } }) => cropCodeIn(picture, lattice, column, row)),
      )
    : await readDistinct(
        ctx,
        run,
        wanted.map(({ box }) => box),
      );
  for (const [i, key] of [...missing.keys()].entries()) cellReads.cache.set(key, reads[i]);
  return boxes.map((box) => (box && cellReads.cache.get(boxKey(box))) ?? NOTHING);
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
      return cropped(run.picture, { x: box.x0, y: box.y0, w, h }).rgb;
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
  return readAtScales(ppRec, vocab, picture, boxes, [false]).catch((error) => {
    logLine(ctx, `cells: ${error}`);
    return boxes.map(() => NOTHING);
  });
}
