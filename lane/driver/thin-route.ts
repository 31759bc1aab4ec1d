import { type EngineContext, trace } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { decodeImage } from '../image/decode.ts';
import { latticeLegendBand } from '../legend/legend-band.ts';
import type { LaneFullResult } from '../phone/result.ts';
import { recognizeVozazo } from '../phone/run.ts';
import { recognizeThinA, type ThinResult } from '../phone/thin/run.ts';

const SAMPLES = 60_000;
/** A colour counts from this share of the samples on. */
const SHARE = 0.003;

/**
 * Whether a picture may be a chart with a legend below it, which a faster reader could try first; null if so, else the
 * reason against it. Photographs have more colours than any chart.
 */
export function thinRoutePrefilter(ctx: EngineContext, rgb: Uint8Array, w: number, h: number): string | null {
  const band = latticeLegendBand(ctx, { rgb, w, h });
  if (!band) return '无图例带';
  if ((band.y0 + band.y1) / 2 < h * 0.5) return '图例带不在下半幅';
  const counts = new Uint32Array(4096);
  const step = Math.max(1, Math.floor((w * h) / SAMPLES));
  let samples = 0;
  for (let i = 0; i < w * h; i += step, samples++) {
    counts[(rgb[i * 3] >> 4) * 256 + (rgb[i * 3 + 1] >> 4) * 16 + (rgb[i * 3 + 2] >> 4)]++;
  }
  const colours = counts.filter((count) => count >= samples * SHARE).length;
  const most = ctx.setting('THIN_ROUTE_MAXC');
  return colours > most ? `粗色数${colours}>${most}` : null;
}

/** Tries the faster readers that are switched on; null when they leave the chart to the whole run. */
export async function readFast(
  ctx: EngineContext,
  file: Uint8Array,
): Promise<LaneFullResult | ThinResult | null> {
  const { setting } = ctx;
  if (!setting('VOZAZO_LANE') && !setting('THIN_LANE') && !setting('THIN_ROUTE')) return null;
  const picture = { ...(await decodeImage(ctx, file)), sessions: await getSessions(ctx) };
  const attempt = <Answer>(read: Promise<Answer>) =>
    read.catch((error) => {
      trace(ctx, 'FAST', () => `failed: ${error}`);
      return null;
    });
  const answer = setting('VOZAZO_LANE') ? await attempt(recognizeVozazo(ctx, null, picture)) : null;
  if (answer && 'grid' in answer) return answer;
  const { rgb, w, h } = picture;
  if (!setting('THIN_LANE')) {
    if (!setting('THIN_ROUTE')) return null;
    const against = thinRoutePrefilter(ctx, rgb, w, h);
    if (against) {
      trace(ctx, 'THIN_ROUTE', () => against);
      return null;
    }
  }
  return attempt(recognizeThinA(ctx, null, picture));
}
