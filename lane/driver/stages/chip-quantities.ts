/*
 * Finds quantities printed near a legend's chips and decides which of them may stand in the key.
 * Readings from several models are settled against the grid's counts; those for keys are written
 * at once, and those for other codes wait in the legend's orphans until settlePrinted adds them.
 * The legend's printed set links the steps: a code in it has its quantity from print, and later
 * readings pass it over.
 */
import { countCells } from '../../cells/cell-codes.ts';
import { codeKey, normCode } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { openModelFile } from '../../core/model-sessions.ts';
import type { ModelSession, ModelSessions } from '../../core/sessions.ts';
import { readCapsuleQuantities } from '../../legend/chips/capsules.ts';
import { readChipLines } from '../../legend/chips/chip-lines.ts';
import type { ChipQuantity, CodeBox } from '../../legend/chips/quantity.ts';
import { settleQuantities } from '../../legend/chips/settle-quantities.ts';
import { readQuantitiesBelow } from '../../legend/chips/text-below.ts';
import { readQuantitiesUnder } from '../../legend/chips/white-band.ts';
import { type LegendState, marksOf } from '../../legend/legend.ts';
import type { RecognitionRun } from '../state.ts';

/** Looks for the quantities printed on and under a legend's chips that its reader missed. */
export async function readChipQuantities(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { grid, legend } = run;
  const { declared, printed } = legend;
  const isRead = marksOf(legend).route === 'bottom-strip';
  if (!ctx.setting('CHIP_QTY') || !grid.chips || !declared || isRead) return;
  // Once every key has a printed quantity, no model needs to run.
  if (Object.keys(declared).every((key) => printed.has(codeKey(key)))) return;
  const counts = countCells(grid.codes);
  // A failed reading counts as no readings, so the key keeps its quantities and recognition goes
  // on.
  const readings = await readAll(ctx, run).catch(() => []);
  // Where nothing was noted as read, all of the key's codes count as read.
  const read = new Set(legend.read?.keys() ?? Object.keys(declared).map(codeKey));
  const { adopted, orphans } = settleQuantities(ctx, readings, { declared, read, counts });
  for (const key of Object.keys(declared)) {
    const quantity = adopted.get(codeKey(key));
    // What was read line by line was read better.
    if (quantity === undefined || printed.has(codeKey(key))) continue;
    declared[key] = quantity;
    legend.unverified.delete(codeKey(key));
    printed.add(codeKey(key));
  }
  legend.orphans = orphans;
}

async function readAll(ctx: EngineContext, run: RecognitionRun): Promise<ChipQuantity[]> {
  const { grid, picture, sessions } = run;
  const { chipDigit, appQtyApp, cellLegendNew, cellQty64, chipDigit221, chipDigitText, legendLine } =
    sessions;
  // The line reader alone is not enough to go on: one of these four models has to be there.
  if (!grid.chips || !(chipDigit ?? appQtyApp ?? cellLegendNew ?? cellQty64)) return [];
  const path = ctx.setting('CHIP_QTY_MODEL_FILE');
  const chosen = path ? await openModelFile(ctx, path) : null;
  // A model file named in the settings goes before the loaded models, here and for the band below.
  const digit = chosen ?? modelFor(ctx.setting('CHIP_QTY_MODEL'), sessions);
  const readings = await readCapsuleQuantities(ctx, picture, grid.chips, { digit, whole: cellQty64 });
  // Line readings go in front of those from the capsules.
  if (legendLine) readings.unshift(...(await readChipLines(ctx, legendLine, picture, grid.chips)));
  const band = chosen ?? chipDigit221 ?? digit;
  if (!ctx.setting('LEG_STRIP221') || !band) return readings;
  const models = { band, line: chipDigitText };
  const boxes = codeBoxesOf(run);
  // A failure gives null and an empty list means that nothing was found; only the latter starts
  // the search further below.
  const under = await readQuantitiesUnder(ctx, picture, grid.chips, models, boxes).catch(() => null);
  // Where nothing stands right under the chips, quantities may stand further below.
  const below = under?.length === 0 ? await readQuantitiesBelow(picture, band, boxes).catch(() => []) : [];
  return [...readings, ...(under ?? []), ...below];
}

function modelFor(choice: string, sessions: ModelSessions): ModelSession | null {
  const { appQtyApp, cellLegendNew, cell, cell2, chipDigit } = sessions;
  if (choice === 'qty') return appQtyApp ?? cellLegendNew;
  if (choice === 'cell') return cell2 ?? cell;
  return choice === 'cell1' ? cell : (chipDigit ?? cellLegendNew ?? appQtyApp);
}

/** Where codes were read, with the quantities of those that are keys. */
function codeBoxesOf({ legend: { scan, declared, read } }: RecognitionRun): CodeBox[] {
  // The scan's boxes are in pixels of a picture enlarged by this scale: at 2, an x of 90 is 45 in
  // the run's picture.
  const scale = scan?.scale ?? 1;
  return (scan?.itemsArr ?? []).flatMap(({ ocr, box: { x0, x1, y0, y1 } }) => {
    const code = normCode(ocr);
    const box = { x0: x0 / scale, x1: x1 / scale, y0: y0 / scale, y1: y1 / scale };
    return code ? [{ code, box, quantity: (read?.has(code) && declared?.[code]) || null }] : [];
  });
}

type Counts = ReadonlyMap<string, number>;

/** Lets printed quantities stand that the grid's counts bear out, and those of codes that only chips name. */
export function settlePrinted(ctx: EngineContext, run: RecognitionRun): void {
  const { legend, grid } = run;
  const { declared, orphans } = legend;
  if (!declared) return;
  // Orphans go first and without a check against the grid, as they may have no cells at all. Being
  // marked as printed, they are then left alone by both steps below.
  for (const [code, quantity] of orphans) takeAsPrinted(legend, code, quantity);
  const counts = countCells(grid.codes);
  // Brackets come before the scan, so where both have a quantity for a code, the one in brackets
  // stands.
  if (ctx.setting('LEG_QTY_P')) takeBracketed(ctx, legend, counts);
  if (ctx.setting('LEG_QTY_S')) takeScanned(legend, counts);
}

/** A code that the key has in another form, such as "H07", keeps it. */
function takeAsPrinted({ declared, unverified, printed }: LegendState, code: string, quantity: number): void {
  if (!declared) return;
  // For H7 this finds the key "H07" and writes there; a plain write would put the same bead in the
  // key twice.
  declared[Object.keys(declared).find((key) => codeKey(key) === code) ?? code] = quantity;
  unverified.delete(code);
  printed.add(code);
}

/** Quantities in brackets, read by a model of their own. */
function takeBracketed({ setting }: EngineContext, legend: LegendState, counts: Counts): void {
  const { declared, scan, printed } = legend;
  const keys = new Set(Object.keys(declared ?? {}).map(codeKey));
  for (const [text, { q, rs }] of Object.entries(scan?.qtyP ?? {})) {
    const code = normCode(text);
    const count = code && counts.get(code);
    // A code without cells has no count to bear its quantity out.
    if (!code || !count || !keys.has(code) || printed.has(code)) continue;
    const low = setting(rs ? 'OCR_QTY_PRS_LO' : 'OCR_QTY_VER_LO');
    const high = setting(rs ? 'OCR_QTY_PRS_HI' : 'OCR_QTY_VER_HI');
    // The bounds are shares of the count: with 0.9 and 1.1, a count of 50 would let 45 to 55
    // stand.
    if (q >= count * low && q <= count * high) takeAsPrinted(legend, code, q);
  }
}

/** Quantities that the blocks' reader read, of the codes that it read itself. */
function takeScanned(legend: LegendState, counts: Counts): void {
  const { declared, scan, read, printed } = legend;
  const isRead = new Set(scan?.itemsArr?.flatMap(({ ocr, num }) => (num === null ? [] : codeKey(ocr))));
  for (const [key, quantity] of Object.entries(declared ?? {})) {
    const code = normCode(key);
    const count = code && counts.get(code);
    if (!code || !count || quantity === null || quantity < 10 || printed.has(code)) continue;
    // Allows 12 percent, but at least 3: a count of 50 takes 44 to 56, and a count of 20 takes 17
    // to 23.
    const isNear = Math.abs(quantity - count) <= Math.max(3, Math.round(0.12 * count));
    // The quantity is already in the key; what changes is that it now counts as printed and no
    // longer as unverified.
    if (isNear && isRead.has(code) && read?.has(code)) takeAsPrinted(legend, code, quantity);
  }
}
