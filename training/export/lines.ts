/*
 * Streams records of printed phrases, each with its text, the answer wanted at each step and the
 * strip of pixels. Character edges known from printing are rescaled to steps of two columns, which
 * ties the answers to the strip.
 */
import { lineStrip, STRIP_HEIGHT, STRIP_WIDTH } from '../../lane/legend/lines/line-strip.ts';
import { CHARACTERS } from '../../lane/legend/lines/spell.ts';
import type { Face } from '../charts/fonts.ts';
import { legendPhrase } from '../charts/phrases.ts';
import { printLine } from '../charts/print-line.ts';
import type { Random } from '../charts/random.ts';
import { answersAt, classIn } from './line-steps.ts';
import { stream } from './stream.ts';

/** Codes and quantities take no more. */
const LONGEST = 15;
/** The model answers for every second column of a strip. */
const STEPS = STRIP_WIDTH / 2;

function cutLine(random: Random, face: Face): Uint8Array {
  const text = legendPhrase(random).slice(0, LONGEST);
  const { picture, box, places } = printLine(random, face, text);
  const strip = lineStrip(picture, box);
  // The tighter direction sets the scale. If height allows 0.5 and width 0.8, an edge 40 pixels
  // into the box falls at 40 * 0.5 / 2 = step 10.
  const shown = Math.min(STRIP_HEIGHT / (box.y1 - box.y0 + 1), STRIP_WIDTH / (box.x1 - box.x0 + 1));
  const steps = answersAt(
    [...text].map(classIn(CHARACTERS)),
    places.map((x) => ((x - box.x0) * shown) / 2),
    STEPS,
    SPACE,
  );
  // However wide a gap is, it's read as one.
  const label = [...text.replace(/ +/g, ' ')].map(classIn(CHARACTERS));
  // Label slots left over stay zero, so steps and strip begin at the same offsets whatever the
  // text's length.
  const record = new Uint8Array(1 + LONGEST + STEPS + strip.length);
  record.set([label.length, ...label]);
  record.set(steps, 1 + LONGEST);
  record.set(strip, 1 + LONGEST + STEPS);
  return record;
}

const SPACE = CHARACTERS.indexOf(' ');

await stream((random, faces) => Array.from({ length: 20 }, () => cutLine(random, random.pick(faces))));
