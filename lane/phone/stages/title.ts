import { sizedAs } from '../../calibration/title-size.ts';
import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { losesCodes, reachCodes } from '../../lattice/edges/printed-codes.ts';
import { readDeclaration, type TitleSpec } from '../../text/title.ts';
import { titleMetaRead } from '../../text/title-glyphs.ts';
import { isHalfPitch } from '../lattice/candidates.ts';
import { decline, logLine, mark } from '../progress.ts';
import { type PhoneRun, restsOnSeededRulers } from '../state.ts';

/**
 * Reads what the title says of the chart's size and beads. It can't contradict numbers that two sides confirmed. Whoever
 * settled the lattice by the model that reads cells has asked it already, and only phones that read those want its beads.
 */
export async function readTitle(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { loc } = run;
  const isNeeded = run.options.prepareOnly || !run.sessions.cell;
  const title = isNeeded ? ((await asText(ctx, run)) ?? (await asGlyphs(ctx, run))) : null;
  run.title = title;
  const isOther = contradictsTitle(run, loc);
  if (isOther && restsOnSeededRulers(run)) return decline(ctx, run);
  run.titled = loc;
  if (isOther && title) await resize(run, title);
  mark(ctx, run, 'titleMeta');
}

/** Whether the title names another size. */
export const contradictsTitle = (
  { title }: Pick<PhoneRun, 'title'>,
  { cols, rows }: Pick<GridGeometry, 'cols' | 'rows'>,
): boolean => (title?.cols ?? cols) !== cols || (title?.rows ?? rows) !== rows;

/**
 * The lattice may have taken a ruler or a margin for cells, or missed some: it gets the title's size where the cells bear
 * that out. A size that would leave out beads was misread.
 */
async function resize(run: PhoneRun, title: TitleSpec): Promise<void> {
  const { picture, loc, sessions } = run;
  const { cols, rows } = title;
  const { cell } = sessions;
  const size = cols && rows ? { cols, rows } : null;
  const reached = cell && size ? await reachCodes(cell, picture, loc, size) : loc;
  const sized = size && (contradictsTitle(run, reached) ? sizedAs(picture, reached, size) : reached);
  if (!sized) run.titled = asTitled(loc, title);
  else if (cell && (await losesCodes(cell, picture, loc, sized)))
    run.title = { ...title, cols: null, rows: null };
  else run.loc = run.titled = sized;
}

async function asText(ctx: EngineContext, run: PhoneRun): Promise<TitleSpec | null> {
  const { sessions, picture, vocab, options, isOptimised, loc } = run;
  const { nativeVision, nativeDet } = options;
  if (!sessions.ppDet || !sessions.ppRec) return null;
  const readers = {
    grid: loc,
    ...(nativeVision && { nativeVisionFn: nativeVision }),
    ...(nativeDet && isOptimised && { nativeDet }),
  };
  return readDeclaration(ctx, sessions, picture, vocab, readers).catch((error) => {
    logLine(ctx, `title: ${error}`);
    return null;
  });
}

async function asGlyphs(ctx: EngineContext, { sessions, picture }: PhoneRun): Promise<TitleSpec | null> {
  if (!sessions.chipDigitText) return null;
  const size = await titleMetaRead(ctx, sessions.chipDigitText, picture).catch(() => null);
  return size && Math.min(size.cols, size.rows) >= 6 ? size : null;
}

function asTitled(loc: GridGeometry, title: TitleSpec): GridGeometry {
  const scale = isHalfPitch(loc, title) ? 2 : 1;
  return {
    ...loc,
    cols: title.cols ?? loc.cols,
    rows: title.rows ?? loc.rows,
    pitchX: loc.pitchX * scale,
    pitchY: loc.pitchY * scale,
  };
}
