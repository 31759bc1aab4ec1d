import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { Box, Lattice } from '../geometry/axis.ts';
import type { TooLarge } from '../geometry/lattice.ts';
import { showsStripes } from '../image/screen-stripes.ts';
import type { PixelImage } from '../image/types.ts';
import { moveEdgesToBeads } from './edges/box-edges.ts';
import { fitCanvas, isCutOff } from './edges/lined-box.ts';
import { endAtWholeLines } from './edges/whole-lines.ts';
import { buildFeatures, buildPhotoFeatures, CHANNELS, GC, GR } from './features.ts';
import { adaptiveStep, createFillTest, logEdgeCells } from './fill.ts';
import { cropByModel, findLargeBox } from './gridcrop.ts';
import { findMaskBox, type MaskBox, NOWHERE } from './mask-box.ts';
import { judgeMirrored } from './mirrored-looks.ts';
import { judgeOnPaper } from './on-paper.ts';

export interface JudgedCells extends Omit<MaskBox, 'box' | 'scores'> {
  /** How surely each column and row is the chart's; null where there are too many to tell. */
  scores: MaskBox['scores'] | null;
  /** The part of the picture's lattice that was judged. */
  lattice: Lattice;
  /** The cells that belong to the chart. */
  maskBox: Box;
  /** Those that surely have printed lines. */
  printedBox: Box;
}

interface Looked {
  ctx: EngineContext;
  sessions: Pick<ModelSessions, 'bound' | 'gridcrop'>;
  image: PixelImage;
  /** The same as whoever looks for lines sees it; photographs are softened. */
  soft: PixelImage;
}

/** Photographs are looked at in a softened copy, too. */
export const isFlat = ({ image, soft }: Pick<Looked, 'image' | 'soft'>): boolean => soft.rgb === image.rgb;

/** Only the model for single columns and rows can judge a chart larger than the other one's canvas. */
export async function judgeCells(
  looked: Looked,
  whole: Lattice,
  isClose = false,
): Promise<JudgedCells | TooLarge | null> {
  const { ctx, sessions, image, soft } = looked;
  const lattice = fitCanvas(soft, whole);
  const isPhoto = !isFlat(looked);
  const features = lattice && (isPhoto ? buildPhotoFeatures : buildFeatures)(soft, lattice);
  const modelled = features && findMaskBox(await judgeMask(looked, lattice, features, isPhoto));
  if (features && !modelled) return null;
  // On a sheet the last line may be a ruler's.
  const onScreen = isPhoto && showsStripes(image);
  const found = modelled && (onScreen ? endAtWholeLines(image, lattice, modelled) : modelled);
  if (found && !isCutOff(whole, lattice, found.box)) {
    const { box: maskBox, ...sureness } = found;
    trace(ctx, 'BOUND', () => JSON.stringify(maskBox));
    const printedBox = await findPrintedBox(looked, lattice, features, maskBox, isClose);
    return { lattice, maskBox, printedBox, ...sureness };
  }
  const box = sessions.gridcrop && (await findLargeBox(sessions.gridcrop, soft, whole));
  trace(ctx, 'BOUND', () => `larger than the canvas: ${JSON.stringify(box)}`);
  if (!box) return { tooLarge: true, gc2: whole.X.count, gr2: whole.Y.count };
  const furthest: Box = { X: [0, whole.X.count - 1], Y: [0, whole.Y.count - 1] };
  return {
    lattice: whole,
    maskBox: box,
    printedBox: box,
    clearness: 0,
    scores: null,
    surest: NOWHERE,
    furthest,
  };
}

/** How surely each cell is the chart's. Moiré and shadows mislead a single look at a photograph more often than several. */
async function judgeMask(
  { sessions: { bound, gridcrop }, soft }: Looked,
  lattice: Lattice,
  features: Float32Array,
  isPhoto: boolean,
): Promise<Float32Array> {
  if (!isPhoto) return judgeOnPaper(bound, soft, lattice);
  if (gridcrop) return judgeMirrored(gridcrop, lattice, features);
  const { mask } = await bound.run({ feat: { data: features, dims: [1, CHANNELS, GR, GC] } });
  return mask.data;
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
