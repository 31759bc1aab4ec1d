import type { OcrRead } from '../core/sessions.ts';
import type { TextBox } from '../text/detect.ts';
import { ppRecBatch } from '../text/read.ts';
import type { Side } from './four-sides.ts';
import { isWeakSide, sampleOpposingRail } from './opposing-rail.ts';
import { arithFit, isCounting, parseNum, type RailFit, type RulerItem } from './rail-fit.ts';
import { axisOf, crossing, middleOf, type RulerRun, type SideTiming } from './ruler-run.ts';

const READ_SURE = 0.5;
const LARGEST = 400;
/** How many texts tell whether a line of them is a ruler. */
const SOME = 8;

/** Reads the texts along one side of a chart and fits the numbers among them; null when they form no ruler. */
export async function fitNumbers(
  run: RulerRun,
  side: Side,
  boxes: readonly TextBox[],
  pitch: number,
  mayLimit: boolean,
  timing: SideTiming,
): Promise<RailFit | null> {
  if (!boxes.length) return null;
  if (isWeakSide(run, side, boxes.length)) {
    run.savedWeak += boxes.length;
    timing.cropsSkipped += boxes.length;
    return null;
  }
  const reads = new Map<TextBox, OcrRead | undefined>();
  const read = async (part: readonly TextBox[]) => {
    const unread = part.filter((box) => !reads.has(box));
    if (!unread.length) return;
    const start = run.ctx.host.now();
    const answers = await readBoxes(run, side, unread);
    timing.readMs += run.ctx.host.now() - start;
    timing.cropsRead += unread.length;
    for (const [i, box] of unread.entries()) reads.set(box, answers[i]);
  };
  const sample = mayLimit ? sampleOpposingRail(run, boxes, side) : null;
  if (sample) {
    await read(sample.selected);
    const votes = new Set(sample.selected.flatMap((box) => rulerValue(reads.get(box)) ?? [])).size;
    const says = (box: TextBox, number: number) => {
      const text = reads.get(box);
      return text && text.conf >= 0.8 && text.text.trim() === String(number);
    };
    const unread = boxes.length - sample.selected.length;
    const isConfirmed = says(sample.selected[0], 1) && says(sample.selected[1], sample.count);
    if (isConfirmed && votes + unread <= sample.maxVotes) {
      run.savedOpposing += unread;
      timing.cropsSkipped += unread;
      return null;
    }
  }
  const axis = axisOf(side);
  const numbersIn = (line: readonly PlacedText[]): RulerItem[] =>
    line.flatMap(({ box, c }) => {
      const v = rulerValue(reads.get(box));
      return v ? { v, c } : [];
    });
  const placed = boxes.map((box) => ({ box, c: middleOf(box, axis), cross: middleOf(box, crossing(axis)) }));
  const lines = inLines(placed, 0.6 * (pitch || 30));
  // A margin also shows cells and keys, with far more texts than its ruler; known lines tell which texts are its own.
  const first = run.opts.lineSeed ? lines : lines.map(someOf);
  await read(first.flat().map(({ box }) => box));
  const rulers = lines.filter(
    (line, i) => first[i].length === line.length || isCounting(numbersIn(first[i]), pitch),
  );
  await read(rulers.flat().map(({ box }) => box));
  timing.cropsSkipped += boxes.length - reads.size;
  const fits = rulers.flatMap((line) => arithFit(numbersIn(line)) ?? []);
  return fits.length ? fits.reduce((best, fit) => (fit.score > best.score ? fit : best)) : null;
}

function rulerValue(read: OcrRead | undefined): number | null {
  const value = read && read.conf >= READ_SURE ? parseNum(read.text) : null;
  return value && value <= LARGEST ? value : null;
}

function readBoxes(
  { ctx, sessions, vocab, image, opts }: RulerRun,
  side: Side,
  boxes: readonly TextBox[],
): Promise<OcrRead[]> {
  if (opts.readSideBoxes) return opts.readSideBoxes(boxes, side);
  if (opts.nativeReadBoxes) return opts.nativeReadBoxes(boxes);
  return ppRecBatch(ctx, sessions, vocab, image.rgb, image.w, boxes, false, 128);
}

interface PlacedText {
  box: TextBox;
  /** Its middle along the ruler and across it. */
  c: number;
  cross: number;
}

/** Texts from all along a line, or the whole line when it is short. */
const someOf = (line: readonly PlacedText[]): readonly PlacedText[] =>
  line.length < 2 * SOME ? line : line.filter((_, i) => i % Math.floor(line.length / SOME) === 0);

function inLines(texts: readonly PlacedText[], reach: number): PlacedText[][] {
  const lines: { texts: PlacedText[]; sum: number }[] = [];
  for (const text of [...texts].sort((a, b) => a.cross - b.cross)) {
    const line = lines.find((known) => Math.abs(known.sum / known.texts.length - text.cross) < reach);
    if (line) {
      line.texts.push(text);
      line.sum += text.cross;
    } else lines.push({ texts: [text], sum: text.cross });
  }
  return lines.map((line) => line.texts);
}
