import { type EngineContext, trace } from '../core/context.ts';
import { pitchLead } from '../core/run-state.ts';
import type { ModelSessions } from '../core/sessions.ts';
import { type GridGeometry, isLattice } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import type { LocateAgain } from '../lattice/final-checks.ts';
import { pitchByRulers } from '../rulers/pitch-evidence.ts';
import { titleMetaRead } from '../text/title-glyphs.ts';

/** Has the lattice found again with another pitch, where rulers or the title prove the first one wrong. */
export async function settlePitch(
  ctx: EngineContext,
  sessions: ModelSessions,
  image: PixelImage,
  loc: GridGeometry,
  locateAgain: LocateAgain,
): Promise<GridGeometry> {
  const attempt = async (tag: string, check: () => Promise<GridGeometry | null>) => {
    try {
      return await check();
    } catch (error) {
      trace(ctx, tag, () => `failed: ${error}`);
      return null;
    }
  };
  let settled = loc;
  if (ctx.setting('RULER_ARB') && pitchLead(ctx.run) < ctx.setting('RULER_ARB_CONF')) {
    settled = (await attempt('RULER_ARB', () => pitchOfRulers(image, loc, locateAgain))) ?? settled;
  }
  if (ctx.setting('TITLE_META')) {
    const current = settled;
    const check = () => pitchOfTitle(ctx, sessions, image, current, locateAgain);
    settled = (await attempt('TITLE_META', check)) ?? settled;
  }
  return settled;
}

async function pitchOfRulers(
  image: PixelImage,
  loc: GridGeometry,
  locateAgain: LocateAgain,
): Promise<GridGeometry | null> {
  const evidence = pitchByRulers(image, loc);
  if (!evidence) return null;
  const again = await locateAgain({ lines: evidence, corrections: 1 });
  return isLattice(again) ? again : null;
}

/** A lattice with twice the cells that the title names cuts each of them in two. */
async function pitchOfTitle(
  ctx: EngineContext,
  { chipDigitText, chipDigit221, chipDigit }: ModelSessions,
  image: PixelImage,
  loc: GridGeometry,
  locateAgain: LocateAgain,
): Promise<GridGeometry | null> {
  const model = chipDigitText ?? chipDigit221 ?? chipDigit;
  const title = model && (await titleMetaRead(ctx, model, image));
  if (!title) return null;
  const factor = (found: number, named: number) => (found >= 1.75 * named && found <= 2.4 * named ? 2 : 1);
  const across = factor(loc.cols, title.cols);
  const down = factor(loc.rows, title.rows);
  if (across * down === 1) return null;
  const again = await locateAgain({
    lines: { pitchX: loc.pitchX * across, pitchY: loc.pitchY * down },
    corrections: 1,
  });
  if (!isLattice(again) || Math.abs(again.cols - title.cols) > 2) return null;
  const { originY, pitchY } = again;
  const below = title.line[1] + 0.3 * pitchY;
  const steps = Math.max(0, Math.ceil((below - originY) / pitchY));
  return { ...again, originY: originY + steps * pitchY, cols: title.cols, rows: title.rows };
}
