import type { OcrRead } from '../core/sessions.ts';
import { other } from '../geometry/axis.ts';
import type { TextBox } from '../text/detect.ts';
import { ppRecBatch } from '../text/read.ts';
import { axisOf, type Side } from './four-sides.ts';
import { isWeakSide, type RailSample, sampleOpposingRail } from './opposing-rail.ts';
import { arithFit, isCounting, numberOnRuler, type RailFit, type RulerItem } from './rail-fit.ts';
import { middleOf, type RulerRun, type SideTiming } from './ruler-run.ts';

const READ_SURE = 0.5;
/** For the ends of a ruler that decide whether it is read at all. */
const SAMPLE_SURE = 0.8;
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
  const texts = textsOf(run, side, timing);
  const sample = mayLimit ? sampleOpposingRail(run, boxes, side) : null;
  if (sample) {
    const unread = boxes.length - sample.selected.length;
    if (await addsNothing(texts, sample, unread)) {
      run.savedOpposing += unread;
      timing.cropsSkipped += unread;
      return null;
    }
  }
  const axis = axisOf(side);
  const placed = boxes.map((box) => ({
    box,
    along: middleOf(box, axis),
    across: middleOf(box, other(axis)),
  }));
  const lines = inLines(placed, 0.6 * (pitch || 30));
  // A margin also shows cells and keys, with far more texts than its ruler; known lines tell which texts are its own.
  const first = run.opts.lineSeed ? lines : lines.map(someOf);
  const rulers = await readRulers(texts, lines, first, pitch);
  timing.cropsSkipped += boxes.length - texts.reads.size;
  const fits = rulers.flatMap((numbers) => arithFit(numbers) ?? []);
  return fits.length ? fits.reduce((best, fit) => (fit.score > best.score ? fit : best)) : null;
}

/** What was read along one side, and how to read more of it. */
interface SideTexts {
  reads: ReadonlyMap<TextBox, OcrRead | undefined>;
  /** Reads those of the texts that weren't read yet. */
  read(boxes: readonly TextBox[]): Promise<void>;
}

function textsOf(run: RulerRun, side: Side, timing: SideTiming): SideTexts {
  const reads = new Map<TextBox, OcrRead | undefined>();
  return {
    reads,
    async read(boxes) {
      const unread = boxes.filter((box) => !reads.has(box));
      if (!unread.length) return;
      const start = run.ctx.host.now();
      const answers = await readBoxes(run, side, unread);
      timing.readMs += run.ctx.host.now() - start;
      timing.cropsRead += unread.length;
      for (const [i, box] of unread.entries()) reads.set(box, answers[i]);
    },
  };
}

/** Whether a second ruler counts as the first one does, and can't outdo it with all that is still unread. */
async function addsNothing(
  { reads, read }: SideTexts,
  { selected, count, maxVotes }: RailSample,
  unread: number,
): Promise<boolean> {
  await read(selected);
  const says = (box: TextBox, number: number) => {
    const text = reads.get(box);
    return text && text.conf >= SAMPLE_SURE && text.text.trim() === String(number);
  };
  const votes = new Set(selected.flatMap((box) => rulerValue(reads.get(box)) ?? [])).size;
  return !!says(selected[0], 1) && !!says(selected[1], count) && votes + unread <= maxVotes;
}

/** The numbers of those lines that are rulers, as the texts that are read first tell. */
async function readRulers(
  { reads, read }: SideTexts,
  lines: readonly PlacedText[][],
  first: readonly (readonly PlacedText[])[],
  pitch: number,
): Promise<RulerItem[][]> {
  const numbersIn = (line: readonly PlacedText[]): RulerItem[] =>
    line.flatMap(({ box, along }) => {
      const value = rulerValue(reads.get(box));
      return value ? { value, place: along } : [];
    });
  await read(first.flat().map(({ box }) => box));
  const rulers = lines.filter(
    (line, i) => first[i].length === line.length || isCounting(numbersIn(first[i]), pitch),
  );
  await read(rulers.flat().map(({ box }) => box));
  return rulers.map(numbersIn);
}

function rulerValue(read: OcrRead | undefined): number | null {
  const value = read && read.conf >= READ_SURE ? numberOnRuler(read.text) : null;
  return value && value <= LARGEST ? value : null;
}

function readBoxes(
  { ctx, sessions, vocab, image, opts }: RulerRun,
  side: Side,
  boxes: readonly TextBox[],
): Promise<OcrRead[]> {
  if (opts.readSideBoxes) return opts.readSideBoxes(boxes, side);
  if (opts.nativeReadBoxes) return opts.nativeReadBoxes(boxes);
  return ppRecBatch(ctx, sessions, vocab, image, boxes, { atOnce: 128 });
}

interface PlacedText {
  box: TextBox;
  /** Its middle along the ruler and across it. */
  along: number;
  across: number;
}

/** Texts from all along a line, or the whole line when it is short. */
const someOf = (line: readonly PlacedText[]): readonly PlacedText[] =>
  line.length < 2 * SOME ? line : line.filter((_, i) => i % Math.floor(line.length / SOME) === 0);

function inLines(texts: readonly PlacedText[], reach: number): PlacedText[][] {
  const lines: { texts: PlacedText[]; sum: number }[] = [];
  for (const text of [...texts].sort((a, b) => a.across - b.across)) {
    const line = lines.find((known) => Math.abs(known.sum / known.texts.length - text.across) < reach);
    if (line) {
      line.texts.push(text);
      line.sum += text.across;
    } else lines.push({ texts: [text], sum: text.across });
  }
  return lines.map((line) => line.texts);
}
