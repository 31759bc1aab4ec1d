/** Above this side length, finding the block size would take too long. */
const MOST_SEARCHED = 1200;
const USUAL_BLOCK = 8;
const LARGEST_BLOCK = 64;

/** Picture pixels a bead. The picture's own pixels are only asked for when they are needed. */
export function findBlockSize(width: number, height: number, readPixels: () => Uint8ClampedArray): number {
  // A strip may be narrower than the usual block.
  if (Math.max(width, height) > MOST_SEARCHED) return Math.min(USUAL_BLOCK, width, height);
  return detectBlockSizeRobust(readPixels(), width, height);
}

/**
 * The side of the squares that an RGBA picture consists of: the one at whose borders, from the top left corner on,
 * the colours change most, compared with the lines in between.
 */
function detectBlockSizeRobust(pixels: Uint8ClampedArray, width: number, height: number): number {
  const largest = Math.min(LARGEST_BLOCK, Math.floor(Math.min(width, height) / 4));
  const columns = edgeProfile(pixels, { count: width, step: 4 }, { count: height, step: width * 4 });
  const rows = edgeProfile(pixels, { count: height, step: width * 4 }, { count: width, step: 4 });
  let best = 1;
  let bestScore = Number.NEGATIVE_INFINITY;
  for (let size = 2; size <= largest; size++) {
    const score = borderRatio(columns, size) + borderRatio(rows, size);
    if (score > bestScore) [best, bestScore] = [size, score];
  }
  return best;
}

/** One direction through a picture: so many pixels, with so many bytes from each to the next. */
interface Direction {
  count: number;
  step: number;
}

/** How much each line of pixels differs from the next, over every third pixel across. */
function edgeProfile(pixels: Uint8ClampedArray, lines: Direction, across: Direction): Float64Array {
  const profile = new Float64Array(lines.count - 1);
  for (let line = 0; line < profile.length; line++) {
    for (let place = 0; place < across.count; place += 3) {
      const at = line * lines.step + place * across.step;
      for (let channel = at; channel < at + 3; channel++) {
        profile[line] += Math.abs(pixels[channel] - pixels[channel + lines.step]);
      }
    }
  }
  return profile;
}

/** The mean change at the borders of blocks over the mean change within them. */
function borderRatio(profile: Float64Array, size: number): number {
  let borders = 0;
  let inner = 0;
  const borderCount = Math.floor(profile.length / size);
  const innerCount = profile.length - borderCount;
  profile.forEach((change, line) => {
    if ((line + 1) % size === 0) borders += change;
    else inner += change;
  });
  if (borderCount === 0 || innerCount === 0) return 0;
  return borders / borderCount / Math.max(1, inner / innerCount);
}

const SEE_THROUGH = 50;

/**
 * The most frequent colour of each block in a row of blocks, as 0xRRGGBB; of equally frequent ones the first from the
 * top left. Null where a block is transparent.
 */
export function blockColours({ data, width }: ImageData, blockSize: number): (number | null)[] {
  return Array.from({ length: Math.floor(width / blockSize) }, (_, block) => {
    const counts = new Map<number, number>();
    for (let y = 0; y < blockSize; y++) {
      const from = (y * width + block * blockSize) * 4;
      for (let at = from; at < from + blockSize * 4; at += 4) {
        if (data[at + 3] < SEE_THROUGH) continue;
        const colour = (data[at] << 16) | (data[at + 1] << 8) | data[at + 2];
        counts.set(colour, (counts.get(colour) ?? 0) + 1);
      }
    }
    let most = 0;
    let colour: number | null = null;
    for (const [candidate, count] of counts) {
      if (count > most) [colour, most] = [candidate, count];
    }
    return colour;
  });
}
