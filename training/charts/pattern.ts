import type { Random } from './random.ts';

/** Row by row the number of a cell's colour, -1 where there is no bead. */
export type Pattern = Int16Array;

const EMPTY = -1;
/** The first colour of a chart is its darkest and draws the outlines. */
const OUTLINE = 0;

type Field = (x: number, y: number) => number;

/** Smooth hills and valleys around 0, some `grain` cells wide. */
function hills(random: Random, cols: number, rows: number, grain: number): Field {
  const across = Math.ceil(cols / grain) + 2;
  const heights = Float32Array.from({ length: across * (Math.ceil(rows / grain) + 2) }, () =>
    random.normal(1),
  );
  const ease = (t: number) => t * t * (3 - 2 * t);
  return (x, y) => {
    const left = Math.floor(x / grain);
    const top = Math.floor(y / grain);
    const fx = ease(x / grain - left);
    const fy = ease(y / grain - top);
    const at = top * across + left;
    const upper = heights[at] * (1 - fx) + heights[at + 1] * fx;
    const lower = heights[at + across] * (1 - fx) + heights[at + across + 1] * fx;
    return upper * (1 - fy) + lower * fy;
  };
}

/** Which cells carry beads: a figure, a full picture, or scattered islands. */
function silhouette(random: Random, cols: number, rows: number): Field {
  const kind = random.weighted({ figure: 55, full: 25, islands: 20 });
  if (kind === 'full') return () => 1;
  const noise = hills(random, cols, rows, Math.max(2, Math.max(cols, rows) / random.between(3, 10)));
  if (kind === 'islands') {
    const level = random.between(-0.4, 0.6);
    return (x, y) => noise(x, y) - level;
  }
  const roundness = random.between(1.2, 4);
  const rough = random.between(0.1, 0.35);
  const reach = random.between(0.75, 1.15);
  return (x, y) => {
    const u = Math.abs(((x + 0.5) / cols) * 2 - 1) ** roundness;
    const v = Math.abs(((y + 0.5) / rows) * 2 - 1) ** roundness;
    return reach - u - v + rough * noise(x, y);
  };
}

/** Regions of like colours with soft borders, as shading makes them. */
function regions(random: Random, cols: number, rows: number, colours: number): Field {
  const grain = Math.max(1.5, Math.max(cols, rows) / random.between(2, 9));
  const layers = Array.from({ length: Math.min(colours, 7) }, () => ({
    height: hills(random, cols, rows, grain * random.between(0.5, 1.3)),
    lift: random.normal(0.5),
    colour: random.whole(0, colours - 1),
  }));
  const shades = random.whole(1, 3);
  return (x, y) => {
    let best = layers[0];
    let highest = Number.NEGATIVE_INFINITY;
    for (const layer of layers) {
      const height = layer.height(x, y) + layer.lift;
      if (height > highest) {
        highest = height;
        best = layer;
      }
    }
    // Neighbouring numbers are neighbouring shades.
    return (best.colour + Math.max(0, Math.min(shades - 1, Math.floor(highest * 0.8)))) % colours;
  };
}

/** A figure as people bead it: shaded regions, dark outlines, small details, often the same left and right. */
export function drawPattern(random: Random, cols: number, rows: number, colours: number): Pattern {
  const pattern: Pattern = new Int16Array(cols * rows).fill(EMPTY);
  const shape = silhouette(random, cols, rows);
  const colour = regions(random, cols, rows, colours);
  const symmetric = random.chance(0.3);
  const inside = (x: number, y: number) => x >= 0 && y >= 0 && x < cols && y < rows && shape(x, y) > 0;
  const outlined = random.chance(0.65);
  const innerLines = random.chance(0.35);
  for (let y = 0; y < rows; y++) {
    for (let x = 0; x < cols; x++) {
      const from = symmetric ? Math.min(x, cols - 1 - x) : x;
      if (!inside(from, y)) continue;
      const edge = !(
        inside(from - 1, y) &&
        inside(from + 1, y) &&
        inside(from, y - 1) &&
        inside(from, y + 1)
      );
      const own = colour(from, y);
      const border = innerLines && (colour(from + 1, y) !== own || colour(from, y + 1) !== own);
      pattern[y * cols + x] = (outlined && edge) || border ? OUTLINE : own;
    }
  }
  addDetails(random, pattern, cols, rows, colours);
  return pattern;
}

/** Eyes, highlights, single beads, and holes in the figure. */
function addDetails(random: Random, pattern: Pattern, cols: number, rows: number, colours: number): void {
  for (let count = random.whole(0, 10); count > 0; count--) {
    const size = random.whole(1, 3);
    const x0 = random.whole(0, cols - 1);
    const y0 = random.whole(0, rows - 1);
    const colour = random.chance(0.12) ? EMPTY : random.whole(0, colours - 1);
    for (let y = y0; y < Math.min(rows, y0 + size); y++) {
      for (let x = x0; x < Math.min(cols, x0 + size); x++) pattern[y * cols + x] = colour;
    }
  }
  if (random.chance(0.15)) {
    const share = random.between(0.01, 0.1);
    for (let i = 0; i < pattern.length; i++) {
      if (pattern[i] !== EMPTY && random.chance(share)) pattern[i] = random.whole(0, colours - 1);
    }
  }
}
