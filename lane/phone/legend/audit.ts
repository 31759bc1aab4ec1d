/*
 * Crops a window around the legend, reads codes and quantities in it twice and keeps what both
 * readings say, unless the chips read there cover the texts. `readWindow` handles one window;
 * `legendQtyPpAudit` starts at the configured depth and, with the band guard on, goes deeper while
 * some code lacks a quantity, merging through `joined`. One `AuditRun` is shared by the windows
 * and collects their log and verified fields. Text boxes are relative to the window; those kept in
 * fields and as confirmed chips are moved into the working picture.
 */
import type { EngineContext } from '../../core/context.ts';
import type { ModelSessions } from '../../core/sessions.ts';
import { update } from '../../core/update.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Pairs, ppPairTokens } from '../../text/pair.ts';
import { charactersOf } from '../../text/read.ts';
import { beadCode, keyCode } from '../codes.ts';
import { coversTexts, readChips } from './audit-chips.ts';
import type { AuditOptions, AuditReaders, AuditRun } from './audit-run.ts';
import { readTexts, type WindowTexts } from './audit-texts.ts';
import { type AuditWindow, cutWindow, frameOf, inPicture, lastRowOf } from './audit-window.ts';
import { onSwatches, type SeenCode } from './swatch-guard.ts';
import { swatchAbove, swatchAround, swatchLeft, swatchUnder } from './swatches.ts';
import type { AuditAttempt, AuditPair, LegendAudit, LegendRows } from './types.ts';

/**
 * `y1` is the last picture row that the reading covered, by which the loop can tell whether a
 * deeper window would reach any further.
 */
type Reading = Pick<LegendAudit, 'pairs' | 'codeToks'> & { y1: number };

/** Below the legend's rows, in cells; a deeper window may show quantities that the one before cut off. */
const DEEPER = [2, 2.75];

/**
 * Reads the legend's codes with their printed quantities. Only what two readings at different scales agree on counts.
 * Null where the legend can't be read; which windows were tried is noted in `attempts`.
 */
export async function legendQtyPpAudit(
  ctx: EngineContext,
  { ppDet, ppRec, ppDict }: Pick<ModelSessions, 'ppDet' | 'ppRec' | 'ppDict'>,
  image: PixelImage,
  loc: GridGeometry,
  strip: LegendRows,
  options: AuditOptions | null = null,
  readers: AuditReaders = {},
): Promise<LegendAudit | null> {
  const frame = frameOf(image, loc, strip);
  if (!frame || !ppDet || !ppRec || !ppDict) return null;
  const run: AuditRun = {
    ctx,
    sessions: { ppDet, ppRec },
    vocab: charactersOf(ppDict),
    image,
    loc,
    strip,
    frame,
    options,
    readers,
    chipReads: new Map(),
    fields: [],
    log: [],
  };
  let found = await readWindow(run, ctx.setting('LEG_BAND_EXT'));
  if (!found) return null;
  for (const extension of ctx.setting('LEG_BAND_GUARD') ? DEEPER : []) {
    // Both sides are compared as bead codes: one that was seen but has no quantity is the reason
    // to look deeper.
    const known = beadsIn(Object.keys(found.pairs));
    const isWhole = [...beadsIn(found.codeToks)].every((code) => known.has(code));
    // A window stretched to its least height may already reach further: with the legend ending at
    // row 159 and cells of 20, an extension of 2 ends at 199, which is no gain after a window down
    // to 293.
    if (isWhole || lastRowOf(image, frame, extension) <= found.y1) break;
    const deeper = await readWindow(run, extension);
    const merged: Reading | null = deeper && joined(found, deeper);
    // A deeper window that adds no new bead is thrown away whole, even where it read a quantity
    // differently.
    if (!merged || beadsIn(Object.keys(merged.pairs)).size <= known.size) break;
    found = merged;
  }
  // Fields are gathered from every window, so those whose quantity lost in the merge are left out
  // by comparing them with the final pairs.
  const { pairs } = found;
  return {
    ...found,
    corner: { x: frame.x, y: frame.y },
    attempts: run.log,
    verifiedFields: Object.keys(pairs).flatMap(
      (name) => run.fields.find(({ code, qty }) => code === keyCode(name) && qty === pairs[name].qty) ?? [],
    ),
  };
}

const beadsIn = (codes: readonly string[]): Set<string> =>
  new Set(codes.flatMap((code) => beadCode(code) ?? []));

/** Quantities that the first window showed whole stand: deeper ones bring more of other print. */
function joined(before: Reading, deeper: Reading): Reading {
  const pairs = { ...deeper.pairs };
  for (const [code, pair] of Object.entries(before.pairs)) {
    // If the first window cut 128 off and read 12, the deeper 128 replaces it; without `edgeTouch`
    // the 12 would stand.
    const isBetter = pair.edgeTouch && pairs[code] && pairs[code].qty !== pair.qty;
    if (!isBetter) pairs[code] = pair;
  }
  const ordered = [...Object.keys(before.pairs), ...Object.keys(deeper.pairs)];
  return {
    pairs: Object.fromEntries([...new Set(ordered)].map((code) => [code, pairs[code]])),
    codeToks: [...new Set([...before.codeToks, ...deeper.codeToks])],
    y1: deeper.y1,
  };
}

async function readWindow(run: AuditRun, extension: number): Promise<Reading | null> {
  const { ctx, options, image } = run;
  const window = cutWindow(image, run.frame, extension);
  if (!window) return null;
  const profile: AuditAttempt = { extension, height: window.image.h };
  // Pushed before it is filled, so a window that ends early still leaves its partial figures.
  options?.profile?.attempts.push(profile);
  const start = ctx.host.now();
  // A failure in reading chips costs only the chips; the texts are read all the same.
  const chips = ctx.setting('LEG_CHIPGRID') ? await readChips(run, window, profile).catch(() => null) : null;
  const chipsDone = ctx.host.now();
  profile.strip = {};
  const texts = await readTexts(run, window, profile.strip);
  const textsDone = ctx.host.now();
  const pairs = ppPairTokens(texts.tokens, options ?? {});
  update(profile, {
    chipGridMs: chipsDone - start,
    textMs: textsDone - chipsDone,
    tokens: texts.tokens.length,
  });
  if (!pairs) return null;
  const kept = await verified(run, window, texts, pairs);
  update(profile, { verifyMs: ctx.host.now() - textsDone, verifiedPairs: Object.keys(kept).length });

  // Taken from the first reading whether or not a quantity was verified, which is how the caller
  // notices that one is missing.
  const codes = texts.tokens.flatMap(({ text, conf, box }): SeenCode[] => {
    const code = conf >= 0.5 ? keyCode(text.trim()) : null;
    return code ? [{ code, box }] : [];
  });
  const found = ctx.setting('LEG_BAND_GUARD')
    ? onSwatches(run, window, { pairs: kept, codes })
    : { pairs: kept, codes };
  const { y1 } = window;
  if (chips && coversTexts(run, texts, found.pairs, chips.pairs, profile)) {
    for (const pair of Object.values(chips.pairs))
      if (pair.confirmedChip) pair.confirmedChip = inPicture(window, pair.confirmedChip);
    return { ...chips, y1 };
  }
  for (const pair of Object.values(found.pairs)) measureColours(window.image, pair);
  run.log.push({
    ext: extension,
    ch: window.image.h,
    pairs: quantitiesOf(found.pairs),
    toks: found.codes.length,
  });
  return { pairs: found.pairs, codeToks: found.codes.map(({ code }) => code), y1 };
}

const quantitiesOf = (pairs: Record<string, AuditPair>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(pairs).map(([code, { qty, edgeTouch }]) => [code, `${qty}${edgeTouch ? '!' : ''}`]),
  );

/** The pairs that a second reading repeats. */
async function verified(
  run: AuditRun,
  window: AuditWindow,
  texts: WindowTexts,
  pairs: Pairs,
): Promise<Record<string, AuditPair>> {
  const again = await texts.readAgain(pairs);
  const kept: Record<string, AuditPair> = {};
  for (const [name, pair] of Object.entries(pairs)) {
    const second = again[name];
    // A name missing from the second reading gives undefined and is dropped like a differing
    // quantity.
    if (second?.qty !== pair.qty) continue;
    kept[name] = { ...pair, edgeTouch: isCutOff(window.image, pair.box) };
    const code = beadCode(name);
    const isReusable =
      texts.bySystem && run.options?.reuseAuditFields && pair.qty > 0 && !kept[name].edgeTouch;
    if (!isReusable || !code || !pair.cbox || !second.cbox) continue;
    run.fields.push({
      code,
      qty: pair.qty,
      conf: Math.min(pair.conf, second.conf),
      codeBoxes: [inPicture(window, pair.cbox), inPicture(window, second.cbox)],
      qtyBoxes: [inPicture(window, pair.box), inPicture(window, second.box)],
    });
  }
  return kept;
}

/** Whether print crosses the window's lower edge at a quantity; a whole number may well end there. */
function isCutOff({ rgb, w, h }: PixelImage, { x0, x1, y0, y1 }: PixelBox): boolean {
  // In a window 171 high, rows 169 and 170 are looked at; a box ending at 168 is clear of the
  // edge.
  if (y1 < h - 2) return false;
  let [ink, pixels] = [0, 0];
  for (let y = Math.max(y0, h - 2); y < h; y++) {
    for (let x = Math.max(0, x0); x <= Math.min(w - 1, x1); x++, pixels++) {
      const i = (y * w + x) * 3;
      if (Math.min(rgb[i], rgb[i + 1], rgb[i + 2]) < 150) ink++;
    }
  }
  // Over 20 columns and two rows the limit is 0.8, so one dark pixel is enough; with no pixels the
  // answer is false.
  return ink > 0.02 * pixels;
}

function measureColours(image: PixelImage, pair: AuditPair): void {
  // The quantity's box serves only where the code's is unknown; with neither, the pair gets no
  // colours.
  const box = pair.cbox ?? pair.box;
  if (!box) return;
  pair.sw = swatchAround(image, box);
  pair.swA = swatchAbove(image, box);
  pair.swM = swatchUnder(image, box) ?? swatchLeft(image, box);
}
