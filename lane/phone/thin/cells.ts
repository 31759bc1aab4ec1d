/*
 * Gives each cell of a drawn chart a bead code, by colour first and by text where colour leaves
 * doubt. All cells are sampled, clear matches are taken, and the others are read within a shared
 * allowance. The counts are then compared with the declared quantities: a large misfit gives the
 * chart up, a small one sends suspicious cells to the text reader.
 */
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { ppRecBox } from '../../text/read.ts';
import { type Cell, cellAt, cellBox, middleOfCell } from '../cells/print.ts';
import { cellCode } from '../codes.ts';
import type { ThinKey } from './legend.ts';

/**
 * `isLate` is asked only while colours are sampled; reading texts has limits of its own.
 */
export interface ThinRun {
  ctx: EngineContext;
  image: PixelImage;
  lattice: GridGeometry;
  key: ThinKey;
  ppRec: ModelSession;
  vocab: readonly string[];
  isLate(): boolean;
}

interface SampledCell {
  /**
   * Index row by row, kept because cells without a middle are left out of the samples.
   */
  i: number;
  ink: number;
  /** The code whose colour is nearest, how far that is, and how much further the next one. */
  nearest: string;
  distance: number;
  margin: number;
}

const ROWS_AT_ONCE = 16;
const WHITE = 235;
/** Print on white beads takes more than this share. */
const LITTLE_INK = 0.05;
/** The counts may differ from the declared quantities by this share. */
const MISFIT = 0.1;

/** A code for each cell by its colour, doubtful ones by their text; null when time is up or too many don't add up. */
export async function readThinCells(run: ThinRun): Promise<(string | null)[] | null> {
  const sampled = sampleCells(run);
  if (!sampled) return null;
  const { lattice, key, ctx } = run;
  const codes = new Array<string | null>(lattice.cols * lattice.rows).fill(null);
  const taken: SampledCell[] = [];
  const doubtful: SampledCell[] = [];
  const leastInk = ctx.setting('THIN_INKMIN');
  // Cells with less ink than this keep null, and no later step reads them.
  for (const cell of sampled.filter(({ ink }) => ink >= leastInk)) {
    const isNear = cell.distance <= ctx.setting('THIN_TAKED') && cell.margin >= ctx.setting('THIN_MG');
    // The darkest channel decides: 240, 236, 234 is not white. White with hardly any ink is left
    // to the text reader, however near the colour.
    const isWhite = Math.min(...(key.colours.get(cell.nearest) as Rgb)) >= WHITE && cell.ink < LITTLE_INK;
    if (isNear && !isWhite) {
      codes[cell.i] = cell.nearest;
      taken.push(cell);
    } else doubtful.push(cell);
  }
  const start = ctx.host.now();
  // Count and clock run on through all three calls of `readInto`, so what the doubtful cells use
  // up is gone for the later corrections.
  let left = ctx.setting('THIN_RR_MAX');
  const readInto = async (cells: readonly SampledCell[], isWanted = (_: SampledCell) => true) => {
    for (const cell of cells) {
      if (!isWanted(cell)) continue;
      if (left-- <= 0 || ctx.host.now() - start > ctx.setting('THIN_RR_MS')) return;
      // A failed read keeps what was there: null for a doubtful cell, the colour's code for a
      // taken one.
      codes[cell.i] = (await readText(run, cellAt(cell.i, lattice.cols))) ?? codes[cell.i];
    }
  };
  await readInto(doubtful);

  // Above zero a code was found too often, below zero too seldom. With 100 and 50 declared but 104
  // and 47 found, the misfit is 4 + 3 = 7, within the 15 allowed.
  const misfits = new Map([...key.declared].map(([code, qty]) => [code, countOf(codes, code) - qty]));
  const sum = [...key.declared.values()].reduce((all, qty) => all + qty, 0);
  const misfit = [...misfits.values()].reduce((all, off) => all + Math.abs(off), 0);
  if (misfit > MISFIT * sum) return null;
  if (misfit) {
    const off = (code: string | null) => misfits.get(code ?? '') ?? 0;
    // The least certain colour matches are read first. `misfits` stays as first counted, but the
    // live count is taken before each cell, so reading stops for a code once its surplus is gone.
    await readInto(
      taken.sort((a, b) => a.margin - b.margin),
      ({ i }) => off(codes[i]) > 0 && countOf(codes, codes[i]) > (key.declared.get(codes[i] ?? '') ?? 0),
    );
    // Filtered only after the surplus was reread; of the cells still without a code, those nearest
    // to a colour that was short come first.
    const missing = sampled.filter(({ i, ink, nearest }) => !codes[i] && ink >= leastInk && off(nearest) < 0);
    await readInto(missing.sort((a, b) => a.distance - b.distance));
  }
  return codes;
}

const countOf = (codes: readonly (string | null)[], code: string | null): number =>
  codes.filter((other) => other === code).length;

function sampleCells({ image, lattice, key, isLate }: ThinRun): SampledCell[] | null {
  const colours = [...key.colours];
  const cells: SampledCell[] = [];
  for (let i = 0; i < lattice.cols * lattice.rows; i++) {
    // Time is checked before the first cell and then every 16 rows: with 50 columns, at 0, 800,
    // 1600.
    if (i % (ROWS_AT_ONCE * lattice.cols) === 0 && isLate()) return null;
    const middle = middleOfCell(image, lattice, cellAt(i, lattice.cols));
    if (!middle) continue;
    const [first, second] = colours
      .map(([code, colour]) => ({ code, distance: colourDistance(colour, middle.colour) }))
      .sort((a, b) => a.distance - b.distance);
    // The key must hold at least two colours, since the margin is measured to the second nearest.
    const { code: nearest, distance } = first;
    cells.push({ i, ink: middle.ink, nearest, distance, margin: second.distance - distance });
  }
  return cells;
}

/**
 * Answers null alike for a cell without a box, a failed or unsure read, and a code whose colour
 * the key lacks, so callers need not tell these apart.
 */
async function readText(
  { ctx, image, lattice, key, ppRec, vocab }: ThinRun,
  cell: Cell,
): Promise<string | null> {
  const box = cellBox(image, lattice, cell);
  const read = box && (await ppRecBox(ppRec, vocab, image, box).catch(() => null));
  const code = read && read.conf >= ctx.setting('THIN_RR_CONF') ? cellCode(read.text) : null;
  return code && key.colours.has(code) ? code : null;
}
