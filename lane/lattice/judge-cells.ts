import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import type { Box, Lattice } from './axis.ts';
import { moveEdgesToBeads } from './edges/box-edges.ts';
import { fitCanvas, isCutOff } from './edges/lined-box.ts';
import { buildFeatures } from './features.ts';
import { adaptiveStep, createFillTest, logEdgeCells } from './fill.ts';
import type { TooLarge } from './geometry.ts';
import { cropByModel, findLargeBox } from './gridcrop.ts';
import { findMaskBox } from './mask-box.ts';

export interface JudgedCells {
  /** The part of the picture's lattice that was judged. */
  lattice: Lattice;
  /** The cells that belong to the chart. */
  maskBox: Box;
  /** Those that surely have printed lines. */
  printedBox: Box;
  /** How sure the boundary model is of where the chart begins and ends. */
  clearness: number;
}

interface Looked {
  ctx: EngineContext;
  sessions: Pick<ModelSessions, 'bound' | 'gridcrop'>;
  /** The picture as whoever looks for lines sees it. */
  soft: PixelImage;
}

/** Only the model for single columns and rows can judge a chart larger than the other one's canvas. */
export async function judgeCells(
  looked: Looked,
  whole: Lattice,
  isClose = false,
): Promise<JudgedCells | TooLarge | null> {
  const { ctx, sessions, soft } = looked;
  const lattice = fitCanvas(soft, whole);
  const features = lattice && buildFeatures(soft, lattice);
  const found = features && (await findMaskBox(sessions.bound, features));
  if (features && !found) return null;
  if (found && !isCutOff(whole, lattice, found.box)) {
    const { box: maskBox } = found;
    trace(ctx, 'BOUND', () => JSON.stringify(maskBox));
    const printedBox = await findPrintedBox(looked, lattice, features, maskBox, isClose);
    return { lattice, maskBox, printedBox, clearness: found.clearness };
  }
  const box = sessions.gridcrop && (await findLargeBox(sessions.gridcrop, soft, whole));
  trace(ctx, 'BOUND', () => `larger than the canvas: ${JSON.stringify(box)}`);
  if (!box) return { tooLarge: true, gc2: whole.X.count, gr2: whole.Y.count };
  return { lattice: whole, maskBox: box, printedBox: box, clearness: 0 };
}

/** The boundary model's box, its edges moved to where beads begin and judged once more by a second model. */
async function findPrintedBox(
  { ctx, sessions, soft: image }: Looked,
  lattice: Lattice,
  features: Float32Array,
  maskBox: Box,
  isClose: boolean,
): Promise<Box> {
  const fixed = ctx.setting('FILL_STEP');
  const step = (pitch: number) => (fixed > 0 ? fixed : isClose ? adaptiveStep(pitch) : 2);
  const filled = createFillTest(image, lattice, step);
  const edges = moveEdgesToBeads(ctx, maskBox, lattice, filled);
  if (ctx.setting('EDGE_DBG')) logEdgeCells(ctx.host, image, lattice, edges.box);
  if (!sessions.gridcrop || ctx.setting('GRIDCROP_OFF')) return edges.box;
  try {
    return await cropByModel(ctx, sessions.gridcrop, { image, lattice, features, filled, ...edges });
  } catch (error) {
    trace(ctx, 'GRIDCROP', () => `failed: ${error}`);
    return edges.box;
  }
}
