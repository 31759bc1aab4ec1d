import { gateDistance } from '../../colour/gate-distance.ts';
import { colourDistance } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { chromaOf } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelImage } from '../../image/types.ts';
import { blockCrops } from '../block-crops.ts';
import type { LegendItem } from './items.ts';
import { voteOnCrops } from './tally.ts';

/** Reads every block five times in more detail; what most readings say mends codes that the block's colour speaks against. */
export async function voteOnCodes(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  items: readonly LegendItem[],
  counts: ReadonlyMap<string, number>,
): Promise<void> {
  const before = new Set(items.map(({ code }) => code));
  const fixes: { item: LegendItem; code: string; margin: number }[] = [];
  const crops = items.map(({ block }) => blockCrops(image, block, block.colour ?? block.mean));
  for (const [i, winner] of (await voteOnCrops(ctx, model, crops)).entries()) {
    if (!winner) continue;
    const item = items[i];
    const { code, votes, margin, rival } = winner;
    const clear = votes >= ctx.setting('LEG_FIX_VOTES') && votes > rival;
    const conf =
      clear &&
      (margin >= ctx.setting('LEG_FIX_GAP') || (!before.has(code) && winsAppeal(ctx, item, code, margin)));
    item.vote = { code, votes, gap: Math.round(margin * 100) / 100, conf };
    if (conf && code !== item.code) fixes.push({ item, code, margin });
  }
  if (ctx.setting('LEG_SCAN64_FIX')) applyFixes(fixes);
  if (ctx.setting('LEG_SCAN64_SWALLOW')) restoreDigits(ctx, items, counts);
}

/** A vote that isn't quite sure counts when the block has the voted bead's colour and by no means the read one's. */
function winsAppeal(
  ctx: EngineContext,
  { code, colour }: LegendItem,
  voted: string,
  margin: number,
): boolean {
  const [own, other] = [MARD.get(code), MARD.get(voted)];
  if (!ctx.setting('LEG_FIX_APPEAL') || code === voted || !own || !other) return false;
  return (
    margin >= ctx.setting('LEG_FIX_APPEAL_GLO') &&
    colourDistance(colour, other) <= ctx.setting('LEG_FIX_APPEAL_DV') &&
    colourDistance(colour, own) >= ctx.setting('LEG_FIX_APPEAL_DO')
  );
}

/** Gives each voted code to one block, the surest first, where its colour is nearer to that code's bead. */
function applyFixes(fixes: { item: LegendItem; code: string; margin: number }[]): void {
  const taken = new Set<string>();
  for (const { item, code } of fixes.sort((a, b) => b.margin - a.margin)) {
    const target = MARD.get(code);
    const own = MARD.get(item.code);
    if (!target || taken.has(code)) continue;
    if (own && gateDistance(item.colour, target) >= gateDistance(item.colour, own)) continue;
    taken.add(code);
    item.code = code;
    item.isVoted = true;
  }
}

/** A first reading may lose a number's leading digit: "D2" for "D12". */
function restoreDigits(
  ctx: EngineContext,
  items: readonly LegendItem[],
  counts: ReadonlyMap<string, number>,
): void {
  const { setting } = ctx;
  const present = new Set(items.map(({ code }) => code));
  const found = items.filter(({ code, colour, vote, isVoted }) => {
    if (!vote || vote.conf || isVoted || vote.votes < setting('LEG_FIX_VOTES') || vote.gap >= 5) return false;
    const [own, target] = [MARD.get(code), MARD.get(vote.code)];
    const [number, voted] = [Number(code.slice(1)), Number(vote.code.slice(1))];
    const lostDigit = code[0] === vote.code[0] && number < 10 && voted >= 10 && voted % 10 === number;
    if (!lostDigit || !own || !target || present.has(vote.code)) return false;
    const off = gateDistance(colour, target);
    return (
      off <= setting('LEG_SW_DV') &&
      gateDistance(colour, own) - off >= setting('LEG_SW_MARGIN') &&
      chromaOf(target) >= setting('LEG_SW_WHITE') &&
      !hasCommonerTwin(ctx, vote.code, counts)
    );
  });
  const taken = new Set<string>();
  for (const item of found.sort((a, b) => (b.vote?.gap ?? 0) - (a.vote?.gap ?? 0))) {
    const code = item.vote?.code;
    if (!code || taken.has(code)) continue;
    taken.add(code);
    item.code = code;
    item.isVoted = true;
  }
}

/** Whether a code of nearly the same text and colour is far commoner in the grid: then it is the one that was meant. */
export function hasCommonerTwin(
  ctx: EngineContext,
  code: string,
  counts: ReadonlyMap<string, number>,
): boolean {
  const colour = MARD.get(code);
  const cells = counts.get(code) ?? 0;
  return [...MARD].some(([twin, other]) => {
    const theirs = counts.get(twin) ?? 0;
    return (
      colour !== undefined &&
      twin !== code &&
      twin[0] === code[0] &&
      theirs >= 3 * cells &&
      theirs - cells >= 20 &&
      differsInOneDigit(code.slice(1), twin.slice(1)) &&
      gateDistance(colour, other) <= ctx.setting('LEG_PAL_FLIP_TWINDE')
    );
  });
}

function differsInOneDigit(a: string, b: string): boolean {
  if (Math.abs(a.length - b.length) > 1) return false;
  const length = Math.max(a.length, b.length);
  const [first, second] = [a.padStart(length, '0'), b.padStart(length, '0')];
  return [...first].filter((digit, i) => digit !== second[i]).length === 1;
}
