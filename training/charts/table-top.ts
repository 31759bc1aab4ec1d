/*
 * Paints a table surface as the background that a photographed sheet is laid on. drawTable picks a
 * kind, fills the canvas with its base colour, then moves the origin to the middle and turns the
 * axes before the kind's pattern is drawn over it. The pattern functions therefore work in turned
 * coordinates around zero and run from -reach to reach, so that stripes cover the corners at every
 * angle. The pixels are read out last.
 */
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import type { PixelImage } from '../../lane/image/types.ts';
import { css, grey } from './colours.ts';
import { pixelsOf } from './pixels.ts';
import type { Random } from './random.ts';

const KINDS = ['wood', 'cloth', 'mat', 'stone', 'dark', 'plain'] as const;

/** A table as it is drawn: from its middle, and turned a little. */
interface TableTop {
  ctx: SKRSContext2D;
  random: Random;
  /** No corner lies further from the middle. */
  reach: number;
  /** The wood's colour. */
  hue: number;
}

/**
 * Kinds without an entry, dark and plain, keep their bare base colour.
 */
const PATTERNS: Partial<Record<(typeof KINDS)[number], (table: TableTop) => void>> = {
  wood: drawBoards,
  cloth: drawWeave,
  mat: drawRules,
  stone: drawSpecks,
};

/** Wood, cloth, a cutting mat with lines of its own, stone, or a plain table. */
export function drawTable(random: Random, w: number, h: number): PixelImage {
  const ctx = createCanvas(w, h).getContext('2d');
  const kind = random.pick(KINDS);
  const hue = random.whole(15, 45);
  // All six colours are worked out before one is chosen, so every kind takes the same number of
  // random draws here.
  ctx.fillStyle = {
    wood: `hsl(${hue}, 40%, 55%)`,
    cloth: `hsl(${random.whole(0, 360)}, 25%, 60%)`,
    mat: 'rgb(40, 110, 80)',
    stone: css(grey(random.whole(120, 190))),
    dark: css(grey(random.whole(25, 60))),
    plain: css(grey(random.whole(90, 235))),
  }[kind];
  ctx.fillRect(0, 0, w, h);
  ctx.translate(w / 2, h / 2);
  ctx.rotate(random.between(-0.5, 0.5));
  // Half the diagonal reaches every corner: 1500 for a canvas of 1800 by 2400.
  PATTERNS[kind]?.({ ctx, random, reach: Math.hypot(w, h) / 2, hue });
  return pixelsOf(ctx);
}

const across = ({ ctx, reach }: TableTop, y: number, thick: number) =>
  ctx.fillRect(-reach, y, 2 * reach, thick);
const down = ({ ctx, reach }: TableTop, x: number, thick: number) =>
  ctx.fillRect(x, -reach, thick, 2 * reach);

function drawBoards(table: TableTop): void {
  const { ctx, random, reach, hue } = table;
  for (let y = -reach; y < reach; y += random.between(3, 22)) {
    ctx.fillStyle = `hsla(${hue}, 40%, ${random.whole(25, 65)}%, ${random.between(0.1, 0.5)})`;
    across(table, y, random.between(1, 10));
  }
  // The seams come last so that the grain doesn't cover them.
  ctx.fillStyle = 'rgba(40, 20, 10, 0.7)';
  for (let y = -reach; y < reach; y += 330) across(table, y, 5);
}

function drawWeave(table: TableTop): void {
  const { ctx, reach } = table;
  // Each step of 12 leaves 7 pixels between threads 5 wide.
  for (let at = -reach; at < reach; at += 12) {
    ctx.fillStyle = 'rgba(255, 255, 255, 0.18)';
    across(table, at, 5);
    ctx.fillStyle = 'rgba(0, 0, 0, 0.15)';
    down(table, at, 5);
  }
}

/** A cutting mat's lines look like a chart's. */
function drawRules(table: TableTop): void {
  const { ctx, reach } = table;
  ctx.fillStyle = 'rgba(230, 240, 200, 0.8)';
  for (let at = -reach; at < reach; at += 75) {
    across(table, at, 3);
    down(table, at, 3);
  }
}

function drawSpecks({ ctx, random, reach }: TableTop): void {
  // The low opacity lets overlapping specks build up into uneven blotches.
  for (let speck = 0; speck < 1500; speck++) {
    ctx.fillStyle = css(grey(random.pick([0, 255])), 0.1);
    const [x, y] = [random.between(-reach, reach), random.between(-reach, reach)];
    ctx.beginPath();
    ctx.arc(x, y, random.size(3, 80), 0, 2 * Math.PI);
    ctx.fill();
  }
}
