import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { beadCode } from '../codes.ts';
import type { AuditRun } from './audit-run.ts';
import type { AuditWindow } from './audit-window.ts';
import { swatchAbove, swatchAround, swatchLeft } from './swatches.ts';
import type { AuditPair } from './types.ts';

/** A code seen in the legend, as a text of its own. */
export interface SeenCode {
  code: string;
  box: PixelBox;
}

interface Found {
  pairs: Record<string, AuditPair>;
  codes: SeenCode[];
}

const isColoured = (colour: Rgb | null): boolean =>
  colour !== null && (Math.max(...colour) < 235 || Math.max(...colour) - Math.min(...colour) > 12);

/** A swatch this light can't be told from the page. */
const isLight = (code: string): boolean => {
  const name = beadCode(code);
  return name !== null && Math.min(...(MARD.get(name) as Rgb)) > 220;
};

/**
 * Drops codes outside the legend's rows with no colour beside them: watermarks and fragments of other print. If that
 * hits most of them, the legend has a layout that this rule doesn't know, and all stay.
 */
export function onSwatches({ strip, frame }: AuditRun, window: AuditWindow, found: Found): Found {
  const { image, y } = window;
  const reach = 0.6 * frame.pitchY;
  const stands = (code: string, box: PixelBox | undefined): boolean => {
    if (!box) return false;
    const middle = (box.y0 + box.y1) / 2 + y;
    if (strip.rows.some(({ by0, by1 }) => middle >= by0 - reach && middle <= by1 + reach)) return true;
    return (
      isLight(code) || [swatchAround, swatchAbove, swatchLeft].some((look) => isColoured(look(image, box)))
    );
  };
  const pairs = Object.entries(found.pairs);
  const kept = pairs.filter(([code, { box, cbox }]) => stands(code, cbox ?? box));
  if (pairs.length - kept.length > kept.length) return found;
  return { pairs: Object.fromEntries(kept), codes: found.codes.filter(({ code, box }) => stands(code, box)) };
}
