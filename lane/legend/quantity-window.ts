import type { EngineContext } from '../core/context.ts';

/** Whether rows wy0 … wy1 may be read as a legend's quantities; elsewhere a watermark or the pattern would be. */
export function mayHoldQuantities(ctx: EngineContext, wy0: number, wy1: number): boolean {
  const { setting, host } = ctx;
  const region = ctx.run.qtyRegion;
  if (setting('QTY_SRDBG')) host.log(`[QSR] rows ${wy0} to ${wy1}, legend ${JSON.stringify(region)}`);
  if (!setting('QTY_WMFIX') || !region || region.n < 3) return true;
  const reach = Math.max(40, region.y1 - region.y0);
  return wy1 >= region.y0 - reach && wy0 <= region.y1 + reach;
}
