/** Lines that should stand upright, or run level. */
export type Direction = 'upright' | 'level';

/**
 * How the lines of a photographed chart lean: `slope` is how far lines that should be upright (level) move sideways per
 * pixel of their length in the image's middle, `spread` how much that grows per pixel across: lines that should be
 * parallel converge.
 */
export interface Lean {
  slope: number;
  spread: number;
}

export type Tilt = Record<Direction, Lean>;
