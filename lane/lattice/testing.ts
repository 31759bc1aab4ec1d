import type { Rgb } from '../colour/lab.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import { SAMPLES } from './profiles.ts';

export const WHITE: Rgb = [255, 255, 255];

/** A picture whose every pixel is asked for its colour. */
export function paint(w: number, h: number, colourAt: (x: number, y: number) => Rgb): PixelImage {
  const rgb = new Uint8Array(w * h * 3);
  for (let y = 0; y < h; y++) for (let x = 0; x < w; x++) rgb.set(colourAt(x, y), (y * w + x) * 3);
  return { rgb, w, h };
}

/** What a profile model answers when it sees a grid line at `phase` and every `pitch` samples from there. */
export function marks(pitch: number, phase: number, from = 0, to = SAMPLES, sure = 5): Float32Array {
  return Float32Array.from({ length: SAMPLES }, (_, i) => {
    const line = phase + Math.round((i - phase) / pitch) * pitch;
    return i < from || i > to ? -7 : -7 + (7 + sure) * Math.exp(-((i - line) ** 2) / 2);
  });
}

export const answering = (outputs: Record<string, Float32Array>): ModelSession => ({
  run: async () =>
    Object.fromEntries(Object.entries(outputs).map(([name, data]) => [name, { data, dims: [data.length] }])),
});

/** Profile models that see the given lines on both axes, and a boundary model that takes coloured cells for the grid. */
export function lookingModels(prof: Float32Array): ModelSessions {
  const bound: ModelSession = {
    async run({ feat }) {
      const cells = feat.dims[2] * feat.dims[3];
      const saturation = feat.data.subarray(10 * cells);
      return { mask: { data: saturation.map((value) => value - 0.2), dims: [cells] } };
    },
  };
  return { grid: answering({ prof }), gridOld: answering({ prof }), bound } as unknown as ModelSessions;
}
