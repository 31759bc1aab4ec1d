/*
 * Times the conversion of a drawn photo over five rounds while a ticking timer notes the longest
 * hold-up. The last round leaves its beads and raw cell colours in the editor, and a plain search
 * through the whole palette then matches those same colours, so that both ways can be compared in
 * time and result.
 */
import { ciede2000, rgbToLab } from '../../lane/colour/lab.ts';
import type { PaletteEntry } from '../pattern/types.ts';
import { processImage } from './convert.ts';
import { editor } from './state.ts';

/** A photo of 12 megapixels at 240 cells against every MARD bead. */
export async function measure() {
  const photo = await drawPhoto(4000, 3000);
  // The conversion reads its grid size from this list, so the choice must stand before the first
  // round.
  (document.querySelector('#sizeSelect') as HTMLSelectElement).value = '240';

  const longestWait = watchWaits();
  const times: number[] = [];
  for (let round = 0; round < 5; round++) {
    const started = performance.now();
    await processImage(photo);
    times.push(performance.now() - started);
  }
  const waited = longestWait();

  const beads = editor.currentPixelData?.pixelColors.flat() ?? [];
  const started = performance.now();
  const expected = editor.rawPixelColors
    .flat()
    .map((colour) => colour && searchAll(colour.r, colour.g, colour.b));
  // Of five sorted times, index 2 is the median. Beads count as differing unless both searches
  // give the very same palette object.
  return {
    cells: beads.length,
    median: times.sort((one, other) => one - other)[2],
    longestWait: waited,
    plainSearch: performance.now() - started,
    differing: expected.filter((bead, cell) => bead !== beads[cell]).length,
  };
}

/** Watches how long the page is held up at most, until it is asked. */
export function watchWaits(): () => number {
  let longest = 0;
  let last = performance.now();
  const ticking = setInterval(() => {
    // The timer cannot tick while a task holds the page, so a long gap between two ticks shows the
    // hold-up.
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 1);
  return () => {
    clearInterval(ticking);
    return longest;
  };
}

export async function drawPhoto(width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (let spot = 0; spot < 4000; spot++) {
    // Plain arithmetic on the index makes the same spots each run: spot 10 gets hue 110,
    // saturation 70% and lightness 45%.
    context.fillStyle = `hsl(${(spot * 47) % 360} ${20 + ((spot * 13) % 80)}% ${10 + ((spot * 29) % 85)}% / 0.5)`;
    context.beginPath();
    context.arc((spot * 7919) % width, (spot * 104729) % height, 40 + ((spot * 31) % 160), 0, 7);
    context.fill();
  }
  const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
  return new File([picture], 'photo.jpg', { type: 'image/jpeg' });
}

function searchAll(red: number, green: number, blue: number): PaletteEntry {
  const lab = rgbToLab(red, green, blue);
  let best = editor.activePalette[0];
  let distance = Number.POSITIVE_INFINITY;
  for (const entry of editor.activePalette) {
    const difference = ciede2000(lab, entry.lab);
    // On equal distances the earlier palette entry stays.
    if (difference < distance) [best, distance] = [entry, difference];
  }
  return best;
}
