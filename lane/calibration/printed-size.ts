import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { PerAxis } from '../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { endsOnBarePaper, endsOnGrid, movedOntoGrid } from '../lattice/edges/open-end.ts';
import { fitsCodes, hasCodesBeside, reachCodes } from '../lattice/edges/printed-codes.ts';
import { type RulerSize, sizeByRulers } from '../rulers/size.ts';
import { readTitle } from '../text/read-title.ts';
import { dividedAs, sizedAs, withSingleCells } from './title-size.ts';

/** A title and rulers that differ by more don't speak of the same grid. */
const NEAR = 2;

export interface SettledSize {
  loc: GridGeometry;
  /** The chart's print contradicts the size, or nothing on a photograph bears it out. */
  isSizeDoubted: boolean;
}

type Size = Pick<GridGeometry, 'cols' | 'rows'>;

/** What a chart's print may mean. */
interface Claim {
  loc: GridGeometry;
  /** It tells where the grid begins and ends on all sides. */
  isWhole: boolean;
  /** Axes along which a title tells how many cells there are, but nothing where the first one is. */
  isOpen?: PerAxis<boolean>;
}

/**
 * Corrects a grid's size by what the chart itself says of it: the numbers on its rulers and the size in its title. What
 * would cut off beads is not believed.
 */
export async function settleSize(
  ctx: EngineContext,
  { cell }: Pick<ModelSessions, 'cell'>,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<SettledSize> {
  if (loc.isSure) return { loc, isSizeDoubted: false };
  // On a photograph a table's weave, a shadow or a fold may pass for a row of cells.
  const isAgreedOn = (size: Size) => loc.isAgreed === true && isSameSize(size, loc);
  let likeliest: SettledSize | null = null;
  try {
    for (const claim of await printedSizes(ctx, cell, image, loc, isPhoto)) {
      const isNew = claim.loc !== loc;
      if (isNew && !(isInPicture(image, claim.loc) && (await keepsCodes(cell, image, loc, claim.loc))))
        continue;
      const placed = claim.isWhole && !isPhoto ? await movedOntoGrid(cell, image, claim.loc) : claim.loc;
      // Beside a chart on a screen other sizes than its own may be named.
      const isSure = claim.isWhole && (await isPlaced(cell, image, { ...claim, loc: placed }));
      const settled = {
        loc: { ...placed, isCounted: true, isSure },
        isSizeDoubted: !isSure && (isPhoto ? !isAgreedOn(claim.loc) : isNew),
      };
      // On a photograph the next claim may lie better on the grid.
      if (isSure || !isPhoto) return settled;
      likeliest ??= settled;
    }
  } catch (error) {
    trace(ctx, 'PRINTED_SIZE', () => `failed: ${error}`);
  }
  if (likeliest) return likeliest;
  // Where no lines were found, beads alone don't tell a lattice from one that cuts them in two.
  const isGuessed = !loc.modelled && !loc.rulerFixed;
  const isDoubted = isPhoto ? !isAgreedOn(loc) : isGuessed || endsOnBarePaper(image, loc);
  return { loc, isSizeDoubted: isDoubted || ctx.run.title !== null };
}

/** Whether a picture shows all of a lattice: its outermost cells may be cut. */
const isInPicture = ({ w, h }: PixelImage, { originX, originY, ...loc }: GridGeometry): boolean =>
  Math.min(originX / loc.pitchX, originY / loc.pitchY) > -0.5 &&
  originX + (loc.cols - 0.5) * loc.pitchX < w &&
  originY + (loc.rows - 0.5) * loc.pitchY < h;

/** Whether a lattice holds all of the chart's codes, as far as cells beside it tell, and fits them if its pitch is new. */
const keepsCodes = async (
  model: ModelSession,
  image: PixelImage,
  found: GridGeometry,
  printed: GridGeometry,
): Promise<boolean> => {
  const isAsWide = printed.pitchX === found.pitchX && printed.pitchY === found.pitchY;
  return (
    (isAsWide || (await fitsCodes(model, image, printed))) && !(await hasCodesBeside(model, image, printed))
  );
};

/** Whether the cells at the ends of a claim's open axes show that they are the grid's. */
const isPlaced = async (model: ModelSession, image: PixelImage, { loc, isOpen }: Claim): Promise<boolean> =>
  (!isOpen?.X || (await endsOnGrid(model, image, loc, 'X'))) &&
  (!isOpen?.Y || (await endsOnGrid(model, image, loc, 'Y')));

/** What the chart's print says of its lattice, the likeliest first. */
async function printedSizes(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<Claim[]> {
  // Where a sheet is bent its rulers may miscount, so there its title is asked first.
  const beside = isPhoto ? null : await sizeByRulersAround(model, image, loc);
  if (beside?.tells.X && beside.tells.Y) return [asTold(beside)];
  const title = await readTitle(ctx, image, loc, isPhoto);
  ctx.run.title = title;
  if (title && isSameSize(title, loc)) return [{ loc, isWhole: true }];
  const byRulers = isPhoto ? await sizeByRulers(model, image, loc) : beside;
  // Misread rulers may leave too few cells for the beads that the title counts.
  const holdsAll = byRulers !== null && byRulers.loc.cols * byRulers.loc.rows >= (title?.total ?? 0);
  const counted = holdsAll && !(isPhoto && isTensOff(byRulers.loc, loc)) ? byRulers : null;
  trace(ctx, 'PRINTED_SIZE', () => JSON.stringify({ title, counted }));
  if (title && !(isPhoto && isMisread(title, counted, loc))) {
    const reached = await reachCodes(model, image, loc, title);
    const rulers = counted?.loc === loc ? { ...counted, loc: reached } : counted;
    return resized(image, reached, rulers, title);
  }
  return counted && !isSilent(counted, loc, isPhoto) ? [asTold(counted)] : [];
}

/** What a flat chart's rulers tell. Where no lines part its empty cells, they may stand far from the beads it ends with. */
async function sizeByRulersAround(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<RulerSize | null> {
  const beside = await sizeByRulers(model, image, loc);
  const { modelled } = loc;
  if (!modelled || isSameSize(modelled, loc) || (beside?.tells.X && beside.tells.Y)) return beside;
  const further = await sizeByRulers(model, image, { ...loc, ...modelled });
  return further?.tells.X && further.tells.Y ? further : beside;
}

const isSameSize = (one: Size, other: Size): boolean => one.cols === other.cols && one.rows === other.rows;

/** Whether a title differs from a lattice only where rulers, too, bear that out. */
const isMisread = (title: Size, counted: RulerSize | null, loc: GridGeometry): boolean =>
  loc.isAgreed === true &&
  counted?.loc === loc &&
  (title.cols === loc.cols || counted.tells.X) &&
  (title.rows === loc.rows || counted.tells.Y);

/** Of blurred numbers only the last digits can be read, and those come again ten cells further on. */
const isTensOff = (counted: GridGeometry, found: GridGeometry): boolean =>
  (['X', 'Y'] as const).some((axis) => {
    const { [axis]: now } = gridOf(found);
    const { [axis]: next } = gridOf(counted);
    const first = Math.round((next.origin - now.origin) / now.pitch);
    return [first, first + next.count - now.count].some((off) => off !== 0 && off % 10 === 0);
  });

/**
 * Rulers that only tell where the grid begins bear nothing out. Photographed ones must tell its first cell or how long one
 * axis is, and both where all else agrees on another size: else they were misread.
 */
function isSilent({ loc, begins, tells }: RulerSize, found: GridGeometry, isPhoto: boolean): boolean {
  if (loc === found) return !(tells.X && tells.Y);
  if (!isPhoto) return false;
  const isPlaced = begins.X && begins.Y;
  const isMeasured = tells.X || tells.Y;
  return found.isAgreed ? !(isPlaced && isMeasured) : !(isPlaced || isMeasured);
}

const asTold = ({ loc, tells }: RulerSize): Claim => ({ loc, isWhole: tells.X && tells.Y });

/**
 * The lattices that a title may mean. It is seldom misread by a few cells, yet only rulers tell where the first cell is;
 * else the clearest borders do, unless they are a key's.
 */
function resized(
  image: PixelImage,
  found: GridGeometry,
  counted: RulerSize | null,
  { cols, rows }: Size,
): Claim[] {
  const told = counted && {
    cols: counted.tells.X ? counted.loc.cols : cols,
    rows: counted.tells.Y ? counted.loc.rows : rows,
  };
  if (told && Math.max(Math.abs(cols - told.cols), Math.abs(rows - told.rows)) > NEAR)
    return [counted.loc, ...resized(image, found, null, { cols, rows }).map(({ loc }) => loc)].map((loc) => ({
      loc,
      isWhole: false,
    }));
  const size = { cols, rows };
  const start = startOf(found, counted, size);
  // As many cells as were modelled can still be others than the lines and beads seen later on speak for.
  const isOpen = {
    X: (start.cols !== cols || found.cols !== cols) && !counted?.begins.X,
    Y: (start.rows !== rows || found.rows !== rows) && !counted?.begins.Y,
  };
  if (!isOpen.X && !isOpen.Y) return [{ loc: { ...start, ...size }, isWhole: true }];
  const divided = dividedAs(image, start, size);
  const likely = [
    sizedAs(image, start, size),
    { ...start, ...size },
    start !== found && sizedAs(image, found, size),
  ];
  return [
    ...(divided ? [{ loc: divided, isWhole: true }] : []),
    ...likely.flatMap((loc) => (loc ? [{ loc, isWhole: true, isOpen }] : [])),
  ];
}

function startOf(found: GridGeometry, counted: RulerSize | null, size: Size): GridGeometry {
  const isCorrected = counted !== null && counted.loc !== found;
  const start = isCorrected ? counted.loc : (withSingleCells(found, size) ?? nearest(found, size));
  if (!counted || start.pitchX !== counted.loc.pitchX) return start;
  const { begins, loc } = counted;
  return {
    ...start,
    ...(begins.X && { originX: loc.originX, cols: size.cols }),
    ...(begins.Y && { originY: loc.originY, rows: size.rows }),
  };
}

/** A title doesn't tell where its grid begins: per axis, the lattice as found or as first modelled is nearer to that. */
function nearest(found: GridGeometry, { cols, rows }: Size): GridGeometry {
  const { modelled = found } = found;
  const isNearer = (a: number, b: number, size: number) => Math.abs(a - size) < Math.abs(b - size);
  return {
    ...found,
    ...(isNearer(modelled.cols, found.cols, cols) && { originX: modelled.originX, cols: modelled.cols }),
    ...(isNearer(modelled.rows, found.rows, rows) && { originY: modelled.originY, rows: modelled.rows }),
  };
}
