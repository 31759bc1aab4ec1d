import { colourDistance } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  type Box,
  cellsOf,
  copyBox,
  inward,
  type Lattice,
  lineIn,
  other,
  SIDES,
  type Side,
} from '../../geometry/axis.ts';
import { geometryOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { readNumberedLine } from '../../rulers/numbered-lines.ts';
import type { MaskBox } from '../mask-box.ts';
import { type Ground, type GroundLines, groundOf, SAME_GROUND, someOf } from './ground-lines.ts';
import { isChartLine } from './printed-codes.ts';

/** Smaller cells leave no room between their lines, in pixels. */
const SMALLEST = 16;
/** Fainter lines, in levels of brightness, tell nothing, nor do those that stand out less from what else repeats in cells. */
const FAINT = 3;
const CLEAR = 1.8;
/** Up to a grid's end its lines have at least this share of their usual strength; beyond it moiré leaves less than that one. */
const ALIKE = 0.78;
const REST = 0.4;
/** Neither light nor a bend hides so much of a line. */
const NONE = 0.1;
/** So many lines of cells beside the one that is judged may be no more the chart's than that one. */
const MARGIN = 2;
/** Fewer borders tell nothing, nor do those of a line with fewer empty cells. */
const ENOUGH = 5;
const BARE = 0.3;
/** The share of a line's cells that are most of them. */
const MOSTLY = 0.5;

/**
 * What a line of cells is, judged by the lines between the chart's cells of the same colour. One with fainter lines may be a
 * ruler; where they fade, light or a bend hides them; one without any, and of a colour that the chart has nowhere else, is
 * most often the page.
 */
type Belongs = 'own' | 'fainter' | 'faded' | 'foreign' | 'page' | 'unknown';

/** A photographed chart and the page around it, as far as its box is known. */
interface Surroundings {
  ground: Ground;
  box: Box;
  holdsCodes(side: Side, line: number): Promise<boolean>;
  isRuler(side: Side, line: number): Promise<boolean>;
}

/**
 * Moves the edges of a photographed grid to where lines cease to run between its empty cells: either all of them have
 * lines or none; it holds `surest` and ends at `furthest` at most.
 */
export async function settleWhereLinesEnd(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  found: Box,
  { surest, furthest }: Pick<MaskBox, 'surest' | 'furthest'>,
): Promise<Box> {
  if (Math.min(lattice.X.pitch, lattice.Y.pitch) < SMALLEST) return found;
  const loc = geometryOf(lattice);
  const box = copyBox(found);
  const around: Surroundings = {
    ground: groundOf(image, lattice, found),
    box,
    holdsCodes: ({ axis }, line) => isChartLine(model, image, loc, cellsOf(lineIn(box, axis, line))),
    isRuler: async ({ axis }, line) =>
      (await readNumberedLine(model, image, loc, other(axis), line)) !== null,
  };
  for (const side of SIDES) {
    if (!(await cutOff(around, side, surest))) await growOut(around, side, furthest);
  }
  return box;
}

/** Takes off lines of cells that aren't the chart's, and tells whether there were any. */
async function cutOff(around: Surroundings, side: Side, surest: Box): Promise<boolean> {
  const span = around.box[side.axis];
  const found = span[side.end];
  const isSure = () => (span[side.end] - surest[side.axis][side.end]) * inward(side) >= 0;
  while (span[0] < span[1] && !isSure() && (await isForeign(around, side))) span[side.end] += inward(side);
  // A grid's lines end at once.
  if (judgeLine(around, side, span[side.end]) === 'faded') span[side.end] = found;
  return span[side.end] !== found;
}

async function isForeign(around: Surroundings, side: Side): Promise<boolean> {
  const line = around.box[side.axis][side.end];
  const belongs = judgeLine(around, side, line);
  if (belongs === 'fainter') return around.isRuler(side, line);
  // Cells of one colour may be beads, too, unless the page looks the same.
  const isBare = belongs === 'foreign' || (belongs === 'page' && stepOfGround(around, side) < SAME_GROUND);
  return isBare && !(await around.holdsCodes(side, line));
}

/** Takes in lines of cells that were missed. */
async function growOut(around: Surroundings, side: Side, furthest: Box): Promise<void> {
  const span = around.box[side.axis];
  for (;;) {
    const next = span[side.end] - inward(side);
    if ((next - furthest[side.axis][side.end]) * inward(side) < 0) return;
    if (judgeLine(around, side, next) !== 'own' || (await around.isRuler(side, next))) return;
    span[side.end] = next;
  }
}

/**
 * How far the colour of most cells beyond a side lies from that of most of the last ones; not a number where moiré leaves no
 * such colour.
 */
function stepOfGround({ ground, box }: Surroundings, side: Side): number {
  const { axis, end } = side;
  const last = box[axis][end];
  const [here, beyond] = [last, last - inward(side)].map((line) =>
    ground.colourOf(axis, line, box[other(axis)]),
  );
  return Math.min(here.share, beyond.share) < MOSTLY
    ? Number.NaN
    : colourDistance(here.colour, beyond.colour);
}

function judgeLine({ ground, box }: Surroundings, side: Side, line: number): Belongs {
  const { axis } = side;
  const across = box[other(axis)];
  const { colour } = ground.colourOf(axis, line, across);
  const own = ground.linesAcross(axis, [line], across, colour);
  if (own.borders < Math.max(ENOUGH, BARE * (across[1] - across[0]))) return 'unknown';
  const inside = someOf(box[axis]).filter((inner) => (inner - line) * inward(side) > MARGIN);
  const alike = ground.linesAcross(axis, inside, across, colour);
  const isOther = alike.borders < ENOUGH;
  const usual = isOther ? ground.linesAcross(axis, inside, across) : alike;
  // Codes in cells of other colours repeat, too.
  if (isOther ? usual.strength < FAINT : !isLined(usual)) return 'unknown';
  const share = own.strength / usual.strength;
  if (share < REST) {
    if (share >= NONE && isLined(own)) return 'faded';
    return isOther ? 'page' : 'foreign';
  }
  if (isOther) return 'unknown';
  return share > ALIKE && isLined(own) ? 'own' : 'fainter';
}

const isLined = ({ strength, rest }: GroundLines): boolean => strength >= Math.max(FAINT, CLEAR * rest);
