/*
 * Fills holes in a legend's entries by reading windows where the spacing says another entry should
 * stand. readGaps derives the pitch from texts whose code already has a quantity, emptyPlaces
 * turns it into positions, and readEntry reads a window at each, widening it where it cuts a text.
 * parseEntry splits the string into code and quantity. New entries go straight into the caller's
 * map, best score first, until the title's number of colours is reached.
 */
import { LETTERS } from '../../colour/codes.ts';
import { MARD } from '../../colour/mard.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import type { LegendText } from './legend-texts.ts';
import type { Entries } from './self-read-pairs.ts';
import type { LegendRun } from './self-read-run.ts';

interface GapEntry {
  code: string;
  qty: number;
}

interface Hit {
  code: string;
  /**
   * Null where the two readings differ.
   */
  qty: number | null;
  /**
   * Sum of both readings' confidences, plus 1 if they name the same code.
   */
  score: number;
}

/** So many dark pixels at a window's edge mean that it cuts a text. */
const CUT = 4;
const TRIES = 2;

/**
 * When the title names more colours than were found, reads where the entries' even spacing has gaps. Answers the codes
 * whose quantities two readings agree on.
 */
export async function readGaps(
  run: LegendRun,
  texts: readonly LegendText[],
  entries: Entries,
): Promise<string[]> {
  const { titleColors } = run;
  if (!titleColors || entries.size >= titleColors) return [];
  const anchors = texts
    .filter(({ code }) => code !== null && entries.get(code)?.qty != null)
    .sort((a, b) => a.cx - b.cx);
  const places = anchors.map(({ cx }) => cx);
  // Steps of 6 or less come from texts at almost the same place and would drag the pitch down.
  const pitch = upperMedian(gaps(places).filter((gap) => gap > 6));
  if (anchors.length < 3 || pitch <= 10) return [];
  const middle = upperMedian(anchors.map(({ cy }) => cy));
  const height = upperMedian(anchors.map(({ box }) => box.y1 - box.y0));

  const best = new Map<string, Hit>();
  for (const x of emptyPlaces(places, pitch, run.image.w)) {
    const window = {
      x0: Math.max(0, Math.round(x - 0.42 * pitch)),
      x1: Math.min(run.image.w - 1, Math.round(x + 0.58 * pitch)),
      y0: Math.max(run.top, Math.round(middle - 1.1 * height)),
      y1: Math.min(run.image.h - 1, Math.round(middle + 1.1 * height)),
    };
    if (window.x1 - window.x0 < 12 || window.y1 - window.y0 < 8) continue;
    const hit = await readEntry(run, window, pitch);
    if (!hit || entries.has(hit.code) || !LETTERS.includes(hit.code[0])) continue;
    if (hit.score > (best.get(hit.code)?.score ?? 0)) best.set(hit.code, hit);
  }
  const verified: string[] = [];
  for (const { code, qty } of [...best.values()].sort((a, b) => b.score - a.score)) {
    if (entries.size >= titleColors) break;
    // Codes already entered were skipped above, so nothing is overwritten here. An entry without a
    // quantity is added too and takes up a colour, but isn't in the answer.
    entries.set(code, { qty, box: null });
    if (qty !== null) verified.push(code);
  }
  return verified;
}

/** Where the rhythm of the known entries wants one and none is known. */
export function emptyPlaces(places: readonly number[], pitch: number, width: number): number[] {
  // The pitch must be above zero or the loops wouldn't end; readGaps has turned away 10 and less.
  // With a pitch of 100 a gap of 170 leaves 0.7 after one step and gets a place, while a gap of
  // 160 leaves 0.6 and gets none.
  const empty: number[] = [];
  for (const [i, gap] of gaps(places).entries())
    for (let m = 1; gap / pitch - m > 0.65; m++) empty.push(places[i] + m * pitch);
  for (let x = places[0] - pitch; x > 0.3 * pitch; x -= pitch) empty.push(x);
  for (let x = places[places.length - 1] + pitch; x < width - 0.3 * pitch; x += pitch) empty.push(x);
  return empty;
}

/** "B1253" is B12 with 53, or B1 with 253 if no bead is called B12. */
export function parseEntry(text: string): GapEntry | null {
  const match = /([A-Za-z])\s*0*(\d{2,7})/.exec(text);
  if (!match) return null;
  // Two digits are tried first. For B12 that leaves an empty quantity, which Number turns into 0,
  // so the split is refused and one digit is tried.
  for (const length of [2, 1]) {
    const code = match[1].toUpperCase() + Number(match[2].slice(0, length));
    const qty = Number(match[2].slice(length));
    if (MARD.has(code) && qty >= 1) return { code, qty };
  }
  return null;
}

async function readEntry(run: LegendRun, window: PixelBox, pitch: number): Promise<Hit | null> {
  const { image, readVariants } = run;
  const look = async (box: PixelBox) => {
    const reads = await readVariants([box], [1, 2]);
    const [first, second] = reads.map(({ text }) => parseEntry(text));
    return { first, second, conf: reads[0].conf + reads[1].conf };
  };
  let box = window;
  // To the left the window grows only while nothing can be parsed and dark pixels touch its edge,
  // by a fifth of the pitch each time.
  for (let tries = 0; tries < TRIES && box.x0 > 1; tries++) {
    const [read] = await readVariants([box], [1]);
    if (parseEntry(read.text) || inkBetween(image, box, box.x0, box.x0 + 1) < CUT) break;
    box = { ...box, x0: Math.max(0, box.x0 - Math.round(0.2 * pitch)) };
  }
  let seen = await look(box);
  for (let tries = 0; tries < TRIES && box.x1 < image.w - 2; tries++) {
    if (inkBetween(image, box, box.x1 - 1, box.x1) < CUT) break;
    const wider = { ...box, x1: Math.min(image.w - 1, box.x1 + Math.round(0.18 * pitch)) };
    const more = await look(wider);
    // A wider window may take in a neighbour, so it counts only if both its readings agree, the
    // code stays the same, and the quantity gains digits or the first reading had failed: B12 with
    // 5 may become B12 with 53.
    const known = seen.first ?? seen.second;
    const isSame = more.first && more.first.code === more.second?.code && more.first.qty === more.second.qty;
    const isLonger = !seen.first || String(more.first?.qty).length > String(seen.first.qty).length;
    if (!isSame || more.first?.code !== known?.code || !isLonger) break;
    [box, seen] = [wider, more];
  }
  const { first, second, conf } = seen;
  const entry = first ?? second;
  if (!entry) return null;
  const isAgreed = first?.code === second?.code;
  return {
    code: entry.code,
    qty: isAgreed && first?.qty === second?.qty ? entry.qty : null,
    score: conf + Number(isAgreed),
  };
}

function inkBetween({ rgb, w }: PixelImage, { y0, y1 }: PixelBox, x0: number, x1: number): number {
  let ink = 0;
  for (let y = y0; y <= y1; y++) {
    for (let x = x0; x <= x1; x++) {
      const i = (y * w + x) * 3;
      if (Math.max(rgb[i], rgb[i + 1], rgb[i + 2]) < 150) ink++;
    }
  }
  return ink;
}
