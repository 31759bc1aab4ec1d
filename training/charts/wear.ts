/*
 * Wears a chart out as sending, saving and photographing do, and keeps its truth in step with the
 * picture. moveTruth carries lattice and legend through the mapping that was applied to the
 * pixels; rescaled and photographed rely on it. Blur, noise and light are noted in `print`, from
 * which legibility is worked out. Changed truths are copies, so the chart passed in keeps its own.
 */
import { chooseLight, chooseTilt, photoPoint, relight, tiltPicture } from './photo.ts';
import { blur, recompress, resize, type Smoothing } from './pixels.ts';
import type { Random } from './random.ts';
import type { Chart, ChartTruth } from './truth.ts';

export type MovePoint = (x: number, y: number) => readonly [number, number];

/** The truth of a chart whose picture was moved or scaled; the lattice is the one that fits its middle lines. */
export function moveTruth(truth: ChartTruth, move: MovePoint): ChartTruth {
  const { lattice } = truth;
  const right = lattice.originX + lattice.cols * lattice.pitchX;
  const bottom = lattice.originY + lattice.rows * lattice.pitchY;
  const middleX = (lattice.originX + right) / 2;
  const middleY = (lattice.originY + bottom) / 2;
  // Only the ends of the two middle lines are moved. If 10 and 610 go to 12 and 600 over 20
  // columns, the pitch falls from 30 to 29.4.
  const [x0] = move(lattice.originX, middleY);
  const [x1] = move(right, middleY);
  const [, y0] = move(middleX, lattice.originY);
  const [, y1] = move(middleX, bottom);
  const pitchX = (x1 - x0) / lattice.cols;
  const pitchY = (y1 - y0) / lattice.rows;
  // Enlarging can't bring lost detail back, so this value only goes down. Without `print` the 0
  // goes unused.
  const smallestPitch = Math.min(truth.print?.smallestPitch ?? 0, pitchX, pitchY);
  return {
    ...truth,
    print: truth.print && { ...truth.print, smallestPitch },
    lattice: {
      ...lattice,
      originX: x0,
      originY: y0,
      pitchX,
      pitchY,
    },
    legend: truth.legend.map((entry) => {
      const { x, y, w, h } = entry.box;
      // Two opposite corners make the new box, which stays upright even in a tilted photo.
      const [left, top] = move(x, y);
      const [boxRight, boxBottom] = move(x + w, y + h);
      return {
        ...entry,
        box: { x: left, y: top, w: boxRight - left, h: boxBottom - top },
        glyphs: entry.glyphs.map((glyph) => move(glyph, y + h / 2)[0]),
      };
    }),
  };
}

/** The chart in another size, as messengers and browsers leave it. */
export function rescaled({ picture, truth }: Chart, scale: number, smoothing: Smoothing): Chart {
  // Rounding shifts the real scale a little: 1001 pixels at 0.5 become 501, so the truth is moved
  // by w / picture.w and not by `scale`.
  const w = Math.round(picture.w * scale);
  const h = Math.round(picture.h * scale);
  return {
    picture: resize(picture, w, h, smoothing),
    truth: moveTruth(truth, (x, y) => [(x * w) / picture.w, (y * h) / picture.h]),
  };
}

function blurred({ picture, truth }: Chart, spread: number): Chart {
  const share = spread / Math.min(truth.lattice.pitchX, truth.lattice.pitchY);
  // Blurs add up as squares: 0.03 and 0.04 of a cell make 0.05.
  const print = truth.print && { ...truth.print, blur: Math.hypot(truth.print.blur, share) };
  return { picture: blur(picture, spread), truth: { ...truth, print } };
}

const saved = ({ picture, truth }: Chart, quality: number): Chart => ({
  picture: recompress(picture, quality),
  truth,
});

/** Sent on and saved a few times: scaled by an odd factor, softened, compressed once or twice. */
export function passAround(random: Random, chart: Chart, scale: number): Chart {
  let worn = chart;
  if (Math.abs(scale - 1) > 0.002)
    worn = rescaled(worn, scale, random.pick(['low', 'medium', 'high', 'high']));
  if (random.chance(0.2)) worn = blurred(worn, random.between(0.3, 0.7));
  if (random.chance(0.85)) worn = saved(worn, random.between(55, 95));
  if (random.chance(0.3)) worn = saved(worn, random.between(60, 95));
  return worn;
}

/** Photographed by hand from a sheet or a screen; no cell moves further than `drift` cells from its place. */
export function photographed(random: Random, chart: Chart, drift = 0.12): Chart {
  const { pitchX, pitchY } = chart.truth.lattice;
  const pitch = Math.min(pitchX, pitchY);
  // The drift is given in cells and passed on in pixels: 0.12 at a pitch of 30 allows 3.6.
  const tilt = chooseTilt(random, chart.picture, drift * pitch);
  let photo: Chart = {
    picture: tiltPicture(chart.picture, tilt),
    truth: moveTruth(chart.truth, (x, y) => photoPoint(tilt, chart.picture, [x, y])),
  };
  // The draw can be negative, hence Math.abs. At a pitch of 30 a draw of 0.005 would give 0.15
  // pixels, which is raised to 0.3.
  if (random.chance(0.7)) photo = blurred(photo, Math.max(0.3, Math.abs(random.normal(0.025)) * pitch));
  const light = chooseLight(random);
  const { truth } = photo;
  // Compression comes last, as a camera saves a picture that is already blurred and lit.
  return saved(
    {
      picture: relight(random, photo.picture, light),
      truth: {
        ...truth,
        print: truth.print && { ...truth.print, light: light.level, noise: light.noise },
        tags: [...truth.tags, 'photo'],
      },
    },
    random.between(60, 95),
  );
}
