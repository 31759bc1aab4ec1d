import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import { LETTERS } from '../../lane/colour/codes.ts';
import type { PixelBox } from '../../lane/glyph/ink.ts';
import { CHARACTERS } from '../../lane/legend/line-model.ts';
import { lineStrip, STRIP_HEIGHT, STRIP_WIDTH } from '../../lane/legend/line-strip.ts';
import { BEADS, BLACK, css, grey, lumaOf, mix, WHITE } from '../charts/colours.ts';
import { cssFont, type Face } from '../charts/fonts.ts';
import { blur, pixelsOf, recompress, resize } from '../charts/pixels.ts';
import type { Random } from '../charts/random.ts';
import { stream } from './stream.ts';

/** Codes and quantities take no more. */
const LONGEST = 15;
/** The model answers for every second column of a strip. */
const STEPS = STRIP_WIDTH / 2;
/** A step where either answer would do. */
const ANY = 255;
const OTHERS = ['颗', '个', '粒', ':', '-', '=', '*', '/', '色'];

const code = (random: Random): string => {
  const letter = random.pick(LETTERS);
  const number = random.chance(0.4) ? random.whole(1, 9) : random.whole(1, 99);
  return letter + String(number).padStart(random.chance(0.25) ? 2 : 1, '0');
};

const quantity = (random: Random): string => String(Math.floor(random.size(1, 9999)));

/** What stands in a legend's lines. */
function phrase(random: Random): string {
  const count = quantity(random);
  const times = random.pick(['x', '×', 'X']);
  const kind = random.weighted({ code: 34, times: 20, count: 14, brackets: 16, beside: 10, other: 6 });
  if (kind === 'code') return code(random);
  if (kind === 'times') return `${times}${random.chance(0.2) ? ' ' : ''}${count}`;
  if (kind === 'count') return count + (random.chance(0.15) ? random.pick(OTHERS) : '');
  if (kind === 'brackets') {
    const named = random.chance(0.8) ? code(random) + random.pick(['', ' ']) : '';
    return `${named}(${count})`;
  }
  if (kind === 'beside')
    return code(random) + random.pick([' ', '  ', '    ', ` ${times}`, ': ', ' - ']) + count;
  return random.pick(['', '', random.pick(OTHERS), random.pick(OTHERS) + random.pick(OTHERS), '(', 'x']);
}

const characterOf = (text: string): number => {
  const known = CHARACTERS.indexOf(/[×X]/.test(text) ? 'x' : text);
  return known < 0 ? CHARACTERS.indexOf('?') : known;
};

/** One line on its colour, between whatever else a legend prints near it, and the box that a reader cuts. */
function drawLine(random: Random, face: Face, text: string) {
  const size = random.size(11, 44);
  const colour = random.chance(0.35) ? mix(WHITE, grey(200), random.share() ** 3) : random.pick(BEADS).colour;
  const dark = lumaOf(colour) >= random.between(100, 165);
  const ink = mix(colour, dark ? BLACK : WHITE, random.chance(0.7) ? 1 : random.between(0.55, 1));
  const measure = createCanvas(1, 1).getContext('2d');
  measure.font = cssFont(face, size);
  const width = Math.max(size, measure.measureText(text).width);
  const { actualBoundingBoxAscent: ascent } = measure.measureText('H8');

  const left = size * 1.5 + random.share();
  const top = size * 1.2 + random.share();
  const ctx = createCanvas(Math.ceil(width + 3 * size), Math.ceil(ascent + 2.4 * size)).getContext('2d');
  ctx.fillStyle = css(colour);
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  const room = { above: random.between(0.02, 0.5) * ascent, beside: random.between(0.05, 0.9) * ascent };
  drawSurroundings(random, ctx, { left, top, width, ascent }, room);
  ctx.fillStyle = css(ink);
  ctx.font = cssFont(face, size);
  ctx.fillText(text, left, top + ascent);
  const box = {
    x0: left - room.beside * random.between(0.2, 1),
    x1: left + width + room.beside * random.between(0.2, 1),
    y0: top - room.above * random.between(0.1, 1),
    y1: top + ascent + room.above * random.between(0.1, 1),
  };
  const ends = [...text].map((_, i) => left + ctx.measureText(text.slice(0, i + 1)).width);
  return { picture: pixelsOf(ctx), box, places: [left, ...ends] };
}

/** Rules, frames, the paper beside a block, or the next line: none of it is to be read. */
function drawSurroundings(
  random: Random,
  ctx: SKRSContext2D,
  line: { left: number; top: number; width: number; ascent: number },
  room: { above: number; beside: number },
): void {
  const { width: w, height: h } = ctx.canvas;
  ctx.fillStyle = css(random.chance(0.5) ? WHITE : grey(random.whole(0, 255)));
  const thick = random.chance(0.5) ? random.between(1, 3) : w;
  const under = line.top + line.ascent + room.above * random.between(0.5, 1.3) + 1;
  const after = line.left + line.width + room.beside * random.between(0.5, 1.3) + 1;
  if (random.chance(0.25)) ctx.fillRect(0, under, w, thick);
  if (random.chance(0.15))
    ctx.fillRect(0, line.top - room.above * random.between(0.5, 1.3) - 1 - thick, w, thick);
  if (random.chance(0.2)) ctx.fillRect(after, 0, thick, h);
  if (random.chance(0.2))
    ctx.fillRect(line.left - room.beside * random.between(0.5, 1.3) - 1 - thick, 0, thick, h);
}

function cutLine(random: Random, face: Face): Uint8Array {
  const text = phrase(random).slice(0, LONGEST);
  const { picture: drawn, box, places } = drawLine(random, face, text);
  // Smaller print than this can't be read by people either.
  const smallest = 7.5 / (box.y1 - box.y0);
  const scale = random.chance(0.3) ? 1 : Math.max(smallest, random.size(0.45, 2));
  let picture = drawn;
  if (scale !== 1) {
    const smoothing = random.pick(['low', 'medium', 'high'] as const);
    picture = resize(picture, Math.round(drawn.w * scale), Math.round(drawn.h * scale), smoothing);
  }
  if (random.chance(0.25)) picture = blur(picture, random.between(0.3, 0.8));
  if (random.chance(0.7)) picture = recompress(picture, random.between(55, 95));
  const cut: PixelBox = {
    x0: Math.floor(box.x0 * scale),
    x1: Math.ceil(box.x1 * scale),
    y0: Math.floor(box.y0 * scale),
    y1: Math.ceil(box.y1 * scale),
  };
  const strip = lineStrip(picture, cut);
  const shown = Math.min(STRIP_HEIGHT / (cut.y1 - cut.y0 + 1), STRIP_WIDTH / (cut.x1 - cut.x0 + 1));
  const steps = answersAt(
    [...text].map(characterOf),
    places.map((x) => ((x * scale - cut.x0) * shown) / 2),
  );
  // However wide a gap is, it's read as one.
  const label = [...text.replace(/ +/g, ' ')].map(characterOf);
  const record = new Uint8Array(1 + LONGEST + STEPS + strip.length);
  record.set([label.length, ...label]);
  record.set(steps, 1 + LONGEST);
  record.set(strip, 1 + LONGEST + STEPS);
  return record;
}

/** What the model should say at each step: a character in its middle, nothing where two meet and beside the line. */
function answersAt(characters: readonly number[], places: readonly number[]): Uint8Array {
  const steps = new Uint8Array(STEPS).fill(ANY);
  const outside = (place: number) => place < places[0] - 0.5 || place > places[places.length - 1] + 0.5;
  for (let step = 0; step < STEPS; step++) if (outside(step + 0.5)) steps[step] = 0;
  for (const [i, character] of characters.entries()) {
    const [from, to] = [places[i], places[i + 1]];
    if (i > 0 && character !== characters[i - 1]) continue;
    // Only between equal characters does the answer need a pause.
    const meets = Math.round(from - 0.5);
    if (i > 0 && character !== SPACE && to - from > 1.5 && meets >= 0 && meets < STEPS) steps[meets] = 0;
  }
  for (const [i, character] of characters.entries()) {
    const [from, to] = [places[i], places[i + 1]];
    const reach = 0.22 * (to - from);
    const centre = (from + to) / 2 - 0.5;
    for (let step = Math.round(centre - reach); step <= Math.round(centre + reach); step++) {
      if (step >= 0 && step < STEPS && steps[step] !== 0) steps[step] = character;
    }
  }
  return steps;
}

const SPACE = CHARACTERS.indexOf(' ');

await stream((random, faces) => Array.from({ length: 20 }, () => cutLine(random, random.pick(faces))));
