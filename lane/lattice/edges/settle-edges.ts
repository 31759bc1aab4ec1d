import { type EngineContext, trace } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { type Box, boxAround, isSameBox, type Lattice } from '../../geometry/axis.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import type { PixelImage } from '../../image/types.ts';
import type { MaskBox } from '../mask-box.ts';
import { endAtBeads } from './end-at-beads.ts';
import { growToFarBeads } from './far-beads.ts';
import { cutHeadings } from './headings.ts';
import { findLinedBox } from './lined-box.ts';
import { settleWhereLinesEnd } from './lines-end.ts';
import { growOverMarks } from './marked-cells.ts';
import { growOverGround } from './own-ground.ts';
import { cutToPicture } from './own-picture.ts';
import { growOverCodes, keepCodes } from './printed-codes.ts';
import { cutUnlined, growOverEmptyCells } from './running-lines.ts';
import { cutToFrame } from './thick-frame.ts';

/** A chart's edges were found right wherever the boundary model was so sure of them, and of the pitch's lead. */
const CLEAR = 6;

interface Chart {
  ctx: EngineContext;
  /** Without it, nobody reads the codes beside an edge. */
  cell: ModelSession | undefined;
  image: PixelImage;
  isPhoto: boolean;
  /** Its lattice was fitted to its beads. */
  isFitted: boolean;
}

interface Ended {
  box: Box;
  /** There are lines between its cells. */
  hasLines: boolean;
  /** Lines bear the box out as it was. */
  isLined: boolean;
  /** The boundary model left no doubt of its edges. */
  isClear: boolean;
  /** A thick frame, inside which it lies, tells where it ends. */
  isFramed: boolean;
}

/** Moves a box's edges to where the chart's lines or beads end. */
export async function settleEdges(
  chart: Chart,
  lattice: Lattice,
  box: Box,
  { clearness, surest, furthest }: Omit<MaskBox, 'box' | 'scores'>,
): Promise<Ended> {
  const { ctx, cell, image, isPhoto } = chart;
  const isClear = clearness >= CLEAR;
  const onScreen = isPhoto && showsStripes(image) ? furthest : null;
  const lined = findLined(chart, lattice, box, surest);
  trace(ctx, 'LINED', () => `${JSON.stringify(box)} -> ${JSON.stringify(lined)}`);
  let ended = box;
  if (cell && lined) ended = await keepCodes(cell, image, lattice, box, lined);
  else if (cell && !isClear) ended = await cutUnread({ ...chart, cell }, lattice, box, clearness);
  // Where there is no doubt of the edges, lines too faint to be seen don't move them, and no codes are read beside them.
  const grown = await growOut(isClear ? undefined : cell, image, onScreen, lattice, isClear ? box : ended);
  // Where lines are seen to end, the ground goes on as the chart's margin.
  const onGround = lined ? grown : growOverGround(image, lattice, grown);
  const far = cell && !lined && !isPhoto ? await growToFarBeads(cell, image, lattice, onGround) : onGround;
  const whole =
    cell && isPhoto ? await settleWhereLinesEnd(cell, image, lattice, far, { surest, furthest }) : far;
  const framed = cutToFrame(image, lattice, whole);
  let settled = framed ?? whole;
  // Where beads are as black as their lines, none are seen between them either.
  if (cell && lined && !framed)
    settled = await keepCodes(cell, image, lattice, whole, cutHeadings(image, lattice, whole));
  // What hides lines on a photograph also makes cells look like a heading or bare paper.
  if (isPhoto && !framed) settled = boxAround(settled, surest);
  trace(ctx, 'EMPTY', () => JSON.stringify(settled));
  return {
    box: settled,
    hasLines: lined !== null,
    isLined: lined !== null && isSameBox(ended, box),
    isClear,
    isFramed: framed !== null,
  };
}

/** The part of a box that has lines; null where none are seen, or beads had to tell the pitch since there are none. */
function findLined({ image, isPhoto, isFitted }: Chart, lattice: Lattice, box: Box, surest: Box): Box | null {
  // Codes that run over the edges of cells may look like lines.
  if (isFitted) return null;
  const printed = findLinedBox(image, lattice, box) ?? cutUnlined(image, lattice, box);
  // Moiré, light and folds hide lines of cells that the boundary model still sees.
  return printed && isPhoto ? boxAround(printed, surest) : printed;
}

/** Takes off what lies around a chart without lines: other pictures on its page, then bare paper and other print. */
async function cutUnread(
  { ctx, cell, image, isPhoto }: Chart & { cell: ModelSession },
  lattice: Lattice,
  box: Box,
  clearness: number,
): Promise<Box> {
  const own = isPhoto ? box : await cutToPicture(cell, image, lattice, box);
  trace(ctx, 'PICTURE', () => `${clearness} ${JSON.stringify(own)}`);
  return endAtBeads(cell, image, lattice, own, clearness > 0);
}

/** Lets a box out over what surely is the grid's, too: empty cells with lines between them, and beads with codes. */
async function growOut(
  model: ModelSession | undefined,
  image: PixelImage,
  onScreen: Box | null,
  lattice: Lattice,
  box: Box,
): Promise<Box> {
  const lined = growOverEmptyCells(image, lattice, box, onScreen);
  const marked = onScreen ? lined : growOverMarks(image, lattice, lined);
  const coded = model ? await growOverCodes(model, image, lattice, marked) : marked;
  return isSameBox(coded, lined) ? coded : growOut(model, image, onScreen, lattice, coded);
}
