import type { ModelSession } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import { fitLine } from '../math/fit.ts';
import { countEach } from '../math/group.ts';
import { upperMedian } from '../math/numeric.ts';
import {
  HALF_ZONE,
  type InkSetting,
  type RulerBand,
  type RulerReading,
  type RulerReadSet,
  type RulerTooth,
  readBandOnce,
  readingsOf,
  SURE,
  zoneOf,
} from './band-read.ts';
import { glyphsOnBand } from './glyphs.ts';

/** A ruler as its printed numbers show it, in the picture's pixels from the window's start along the band. */
export interface RulerBandFit {
  /** The last number: how many cells the grid has along the band. */
  count: number;
  pitch: number;
  /** The middle of the cell with the number 1. */
  first: number;
  /** How many numbers say so. */
  read: number;
}

const BIN = 0.15;
const CLUSTER_MIN = 10;

/** Whether numbers 1, 2, 3 … stand along the band, and that it ends where the last of them stands. */
function judgeRuler(image: PixelImage, set: RulerReadSet): RulerBandFit | null {
  if (set.readings.length < 8) return null;
  set.readings.sort((a, b) => a.place - b.place);
  const cluster = agreeing(set);
  if (cluster.length < CLUSTER_MIN || cluster.length < 0.4 * set.readings.length) return null;
  const line = fitLine(
    cluster.map(({ value }) => value),
    cluster.map(({ place }) => place),
  );
  if (!line || Math.abs(line.slope - set.expected) / set.expected > 0.06) return null;

  const last = cluster.reduce((a, b) => (b.cell > a.cell || (b.cell === a.cell && b.conf > a.conf) ? b : a));
  const inCluster = new Set(cluster.map(({ cell }) => cell));
  const teeth = set.teeth.filter(({ cell }) => inCluster.has(cell));
  const typicalInk = upperMedian(teeth.map(({ zoneInk }) => zoneInk).filter(Boolean)) || 1;
  if (!endsInSight(set, last.cell, typicalInk)) return null;
  if (last.value < 6 || last.value > 240) return null;
  if (goesOn(image, set, last.cell, teeth, typicalInk)) return null;
  const { slope, intercept } = line;
  return {
    count: last.value,
    pitch: slope / set.zoom,
    first: (slope + intercept) / set.zoom,
    read: cluster.length,
  };
}

/** Misread numbers lie anywhere; the true ones are all equally far from their places. */
function agreeing({ readings, pitch }: RulerReadSet): RulerReading[] {
  const offset = ({ place, value }: RulerReading) => (place - pitch * value) / pitch;
  const bins = countEach(readings.map((reading) => Math.round(offset(reading) / BIN) || 0));
  const order = [...bins.keys()];
  const ranked = [
    ...order.filter((bin) => bin >= 0).sort((a, b) => a - b),
    ...order.filter((bin) => bin < 0),
  ];
  const votes = (bin: number) => bins.get(bin) ?? 0;
  const peak = ranked.reduce((best, bin) => (votes(bin) >= votes(best) ? bin : best)) * BIN;
  return readings.filter((reading) => Math.abs(offset(reading) - peak) <= 0.35);
}

/** After the last number nothing stands that may be one, and the window shows so. */
function endsInSight(set: RulerReadSet, last: number, typicalInk: number): boolean {
  if (set.teeth.some(({ cell }) => cell > last)) return false;
  if (
    set.unread.some(
      ({ cell, isOutside, zoneInk = 0 }) => cell > last && (isOutside || zoneInk >= 0.25 * typicalInk),
    )
  )
    return false;
  const [from, to] = zoneOf(set, set.lastCell + 1);
  return from >= 0 && to < (set.band.axis === 'X' ? set.w : set.h);
}

/** A band that fades or leans may leave its window early: the next cells are looked at afresh, a little wider. */
function goesOn(
  image: PixelImage,
  set: RulerReadSet,
  last: number,
  teeth: readonly RulerTooth[],
  typicalInk: number,
): boolean {
  const { band, zoom, phase, threshold, ground } = set;
  const across = band.axis === 'X';
  const pitch = set.pitch / zoom;
  const start = across ? band.x0 : band.y0;
  const along: [number, number] = [
    start + Math.floor((phase + (last + 0.55) * set.pitch) / zoom),
    Math.min(across ? image.w : image.h, start + Math.ceil((phase + (last + 3.55) * set.pitch) / zoom)),
  ];
  const [side, sideEnd, limit] = across ? [band.y0, band.y1, image.h] : [band.x0, band.x1, image.w];
  const beside: [number, number] = [
    Math.max(0, side - Math.floor(0.7 * pitch)),
    Math.min(limit, sideEnd + Math.ceil(0.7 * pitch)),
  ];
  if (along[1] - along[0] < 4 || beside[1] - beside[0] < 4) return false;
  const [x, y] = across ? [along, beside] : [beside, along];
  const probe = { x0: x[0], x1: x[1], y0: y[0], y1: y[1] };
  const { ink, w } = glyphsOnBand(image, probe, band.axis, { threshold, end: band.end, ground });

  const middles = teeth.flatMap(({ glyphs }) =>
    glyphs.map((glyph) => (across ? glyph.y0 + glyph.y1 : glyph.x0 + glyph.x1) / 2 / zoom + side),
  );
  const middle = upperMedian(middles) || side + 0.5 * pitch;
  const from = Math.max(0, Math.round(middle - 0.25 * pitch - beside[0]));
  const to = Math.min(beside[1] - beside[0], Math.ceil(middle + 0.25 * pitch - beside[0]));
  const enough = Math.max(20, (0.8 * typicalInk) / zoom ** 2);
  return [1, 2, 3].some((next) => {
    const centre = start + (phase + (last + next) * set.pitch) / zoom - along[0];
    const first = Math.max(0, Math.round(centre - HALF_ZONE * pitch));
    const end = Math.min(along[1] - along[0] - 1, Math.round(centre + HALF_ZONE * pitch));
    let mass = 0;
    for (let i = first; i <= end; i++) {
      for (let j = from; j < to; j++) mass += across ? ink[j * w + i] : ink[i * w + j];
    }
    return mass >= enough;
  });
}

/** It also counts when several are so sure in all. */
const SURE_TOGETHER = 1.3;

type Look = Pick<RulerReadSet, 'expected' | 'zoom' | 'teeth' | 'readings'>;

/** Lets several looks at the same band vote on each of its numbers; false when that changes nothing. */
export function poolVotes(main: Look, sets: readonly Look[]): boolean {
  const near = 0.3 * (main.expected / main.zoom);
  let changed = false;
  for (const tooth of main.teeth) {
    const place = tooth.centre / main.zoom;
    const others = sets.flatMap((set) => {
      const same =
        set !== main && set.teeth.find(({ centre }) => Math.abs(centre / set.zoom - place) <= near);
      return same ? [same] : [];
    });
    const votes = new Map<number, { sum: number; most: number; count: number }>();
    for (const { value, conf } of [tooth, ...others]) {
      const { sum, most, count } = votes.get(value) ?? { sum: 0, most: 0, count: 0 };
      votes.set(value, { sum: sum + conf, most: Math.max(most, conf), count: count + 1 });
    }
    const [value, { sum, most, count }] = [...votes].reduce((best, vote) =>
      vote[1].sum > best[1].sum ? vote : best,
    );
    const isSure = most >= SURE || (count >= 2 && sum >= SURE_TOGETHER);
    changed ||= value !== tooth.value || isSure !== tooth.isSure;
    tooth.value = value;
    tooth.isSure = isSure;
    tooth.conf = Math.min(1, most + 0.55 * (sum - most));
  }
  if (changed) main.readings = readingsOf(main.teeth);
  return changed;
}

/** Reads a band under one setting after the other until it makes sense, then by what all of them read together. */
export async function readRulerBand(
  model: ModelSession,
  image: PixelImage,
  band: RulerBand,
  settings: readonly InkSetting[],
): Promise<RulerBandFit | null> {
  const sets: RulerReadSet[] = [];
  for (const setting of settings) {
    const set = await readBandOnce(model, image, band, setting);
    const fit = set && judgeRuler(image, set);
    if (fit) return fit;
    if (set) sets.push(set);
  }
  if (sets.length < 2) return null;
  const main = sets.reduce((best, set) => (set.readings.length > best.readings.length ? set : best));
  return poolVotes(main, sets) ? judgeRuler(image, main) : null;
}
