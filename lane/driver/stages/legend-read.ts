import { countCells } from '../../cells/cell-codes.ts';
import type { PrintedKey } from '../../cells/key-beads.ts';
import { expectedBy, voteByMeanLooks } from '../../cells/learnt-colour-vote.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import { softened } from '../../image/soften.ts';
import { EXPLAINS, explained } from '../../legend/explained.ts';
import { type LegendEntry, readQuantity } from '../../legend/lines/entry.ts';
import { keyByItself } from '../../legend/lines/key-by-itself.ts';
import { gridBox, readKey, readPrint } from '../../legend/lines/read-key.ts';
import { onWhitePaper } from '../../legend/paper/white-paper.ts';
import { gridStats } from '../../legend/scan/grid-colours.ts';
import { scanForKey } from '../../legend/scan/key.ts';
import type { BlockLegend } from '../../legend/scan/scan.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';

type Counts = ReadonlyMap<string, number>;

/** Reads the chart's key, line by line or, where its print is too poor for that, block by block. */
export async function legendRead(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, picture, grid, legend, marks } = run;
  const framed = marks.legendRows ?? null;
  const loc = { ...grid.loc, rows: grid.rows };
  const model = sessions.legendLine;
  // A photographed screen's own dots hide nearly all print around its chart.
  const isScreen = showsStripes(picture);
  const page = isScreen ? softened(picture) : picture;
  const print = model && (await readPrint(model, page, loc, framed));
  // Too much of a key is missed there to tell which beads a chart has.
  if (print && !isScreen) await voteWithKey(run, keyByItself(print));
  const counts = countCodes(grid);
  // What a person framed is the key, whatever was read in the grid.
  const isKey = (codes: readonly string[]) =>
    codes.length > 0 && (framed || explained(codes, counts) >= EXPLAINS);

  const entries = model && print ? await readKey(model, print, counts) : [];
  // However poor a key's print is, some of its codes can be read.
  legend.isAbsent = model !== null && !framed && !entries.length;
  if (isKey(entries.map(({ code }) => code))) adoptEntries(run, entries, counts);
  else if (!legend.isAbsent) {
    const white = onWhitePaper(picture, gridBox(picture, loc));
    const scan = await scanForKey(ctx, sessions, white, picture, grid, framed);
    if (scan && isKey(Object.keys(scan.legend ?? {}))) adoptScan(run, scan, counts);
  }

  legend.stats = gridStats(picture, grid.loc, grid.codes, grid.rows);
  if (grid.markedPaper && legend.declared && !ctx.setting('WM_TAIL_OFF')) {
    sweepWatermark(grid, Object.keys(legend.declared), counts);
  }
}

/**
 * A photograph's key can be read where the much smaller codes in its cells can't: knowing it, cells of one bead agree on
 * their code once more.
 */
async function voteWithKey({ sessions, grid }: RecognitionRun, key: PrintedKey | null): Promise<void> {
  const { asPrinted, logits, codes, colours, loc } = grid;
  if (!key || !asPrinted) return;
  const read = { codes, logits, medians: colours, cols: loc.cols };
  await voteByMeanLooks(sessions.cell, read, asPrinted, expectedBy(key));
}

export const countCodes = ({ codes, loc, rows }: RunGrid): Counts =>
  countCells(codes.slice(0, loc.cols * rows));

/** Quantities that weren't read surely are counted in the grid, and marked. */
function adoptEntries(run: RecognitionRun, entries: readonly LegendEntry[], counts: Counts): void {
  const { legend } = run;
  const declared: Record<string, number> = {};
  for (const entry of entries) {
    const { code, quantity } = entry;
    const printed = readQuantity(entry, counts);
    declared[code] = printed ?? counts.get(code) ?? quantity ?? 0;
    (printed === null ? legend.unverified : legend.printed).add(code);
  }
  legend.blockOf = Object.fromEntries(
    entries.flatMap(({ code, colour }) => (colour ? [[code, colour]] : [])),
  );
  const items = entries.map(({ code, quantity }) => `${code}:${quantity ?? 'x'}`).join(' ');
  replaceLegend(run, declared, { nc: entries.length, items, lines: true });
}

/** Of a poor reading a quantity counts as printed only when the grid says the same. */
function adoptScan(run: RecognitionRun, scan: BlockLegend, counts: Counts): void {
  const { legend } = run;
  const declared = scan.legend ?? {};
  const blockOf = scan.blockOf ?? {};
  for (const code of scan.junkKeys ?? []) {
    delete declared[code];
    delete blockOf[code];
  }
  legend.scan = scan;
  legend.blockOf = blockOf;
  replaceLegend(run, declared, scan.dbg);
  for (const [code, quantity] of Object.entries(declared)) {
    (quantity === counts.get(code) ? legend.printed : legend.unverified).add(code);
  }
}

/** A key that names so many of the grid's beads has all of its codes. */
const WHOLE = 0.97;

/** On watermarked charts codes of one or two cells that a whole key doesn't have are strokes of the watermark. */
function sweepWatermark({ codes }: RunGrid, keys: readonly string[], counts: Counts): void {
  if (explained(keys, counts) < WHOLE) return;
  for (const [i, code] of codes.entries()) {
    if (code && !keys.includes(codeKey(code)) && (counts.get(codeKey(code)) ?? 0) <= 2) codes[i] = null;
  }
}
