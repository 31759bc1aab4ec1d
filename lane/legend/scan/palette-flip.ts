/*
 * Gives items another code where their colour contradicts the one that was read. Both passes first
 * collect moves from the unchanged items and then let applyMoves carry them out, so no decision
 * within a pass depends on an earlier move. flipByPalette starts from the nearest other bead and
 * takes the vote as support; promoteVotes starts from the vote and uses the colours to check it.
 * Items are changed in place, so a pass that runs later sees the codes set by the one before.
 */
import { normCode } from '../../colour/codes.ts';
import { gateDistance } from '../../colour/gate-distance.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import { chromaOf } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { countEach } from '../../math/group.ts';
import type { LegendItem } from './items.ts';
import { hasCommonerTwin } from './vote.ts';

/** Beads whose code is a letter and a number: the only ones that a block can be read as. */
const READABLE = new Map([...MARD].filter(([name]) => normCode(name)));

/**
 * `code` is the new code, and `gain` is how much nearer the block's colour lies to that bead than
 * to its present one.
 */
interface Move {
  item: LegendItem;
  code: string;
  gain: number;
}

/** The clearest cases first, and each code once. */
function applyMoves(moves: Move[], apply: (item: LegendItem, code: string) => void): void {
  // Covers the moves of this call alone: with gains of 20 and 12 towards one code, the first block
  // moves and the second keeps its code. Blocks that already carry the code don't count.
  const taken = new Set<string>();
  for (const { item, code } of moves.sort((a, b) => b.gain - a.gain)) {
    if (taken.has(code)) continue;
    taken.add(code);
    apply(item, code);
  }
}

/** Renames blocks whose colour is far from their code's bead and almost exactly another's. */
export function flipByPalette(
  ctx: EngineContext,
  items: readonly LegendItem[],
  counts: ReadonlyMap<string, number>,
): void {
  const { setting } = ctx;
  const carriers = countEach(items.map(({ code }) => code));
  const moves = items.flatMap((item): Move[] => {
    const { code, colour, vote, isVoted, quantity } = item;
    const own = READABLE.get(code);
    if (!own || isVoted || quantity === null) return [];
    const off = gateDistance(colour, own);
    if (off < setting('LEG_PAL_FLIP_FAR')) return [];
    const target = nearestOther(code, colour);
    if (!target || target.distance > setting('LEG_PAL_FLIP_NEAR')) return [];
    const gain = off - target.distance;
    if (gain < setting('LEG_PAL_FLIP_M')) return [];
    // The grid has beads of this code, and no other block would stand for them.
    if ((carriers.get(code) ?? 0) <= 1 && (counts.get(code) ?? 0) >= 20) return [];
    // A target of little chroma is refused, as greys lie close together and a small colour error
    // would pick the wrong one.
    if (chromaOf(READABLE.get(target.code) as Rgb) < 15 || hasCommonerTwin(ctx, target.code, counts))
      return [];
    // Without a vote for the target, the colour has to meet a second pair of limits on distance
    // and gain by itself.
    const isPlain = target.distance <= setting('LEG_PAL_FLIP_T2NEAR') && gain >= setting('LEG_PAL_FLIP_T2M');
    return vote?.code === target.code || isPlain ? [{ item, code: target.code, gain }] : [];
  });
  applyMoves(moves, (item, code) => {
    item.code = code;
  });
}

const nearestOther = (code: string, colour: Rgb) =>
  nearestTwo(
    [...READABLE].filter(([name]) => name !== code),
    (bead) => gateDistance(colour, bead),
  );

/** One code read on many blocks that have other colours is a misreading; the votes then tell the blocks apart. */
export function promoteVotes(ctx: EngineContext, items: readonly LegendItem[]): void {
  const { setting } = ctx;
  // A code outside READABLE has no bead to measure from, so it doesn't count as far and its blocks
  // aren't moved.
  const isFar = ({ code, colour }: LegendItem) => {
    const own = READABLE.get(code);
    return own !== undefined && gateDistance(colour, own) > setting('LEG_MONO_FAR');
  };
  // Three far blocks are needed whatever the settings say, so a small group can't collapse over
  // one or two odd colours.
  const collapsed = new Set(
    [...new Set(items.map(({ code }) => code))].filter((code) => {
      const group = items.filter((item) => item.code === code);
      const far = group.filter(isFar).length;
      return (
        group.length >= setting('LEG_MONO_MIN') && far >= 3 && far >= setting('LEG_MONO_FRAC') * group.length
      );
    }),
  );
  const moves = items.flatMap((item): Move[] => {
    const { code, colour, vote } = item;
    const [own, voted] = [READABLE.get(code), READABLE.get(vote?.code ?? '')];
    // Blocks of a collapsed code whose colour does fit it stay as they are.
    if (!collapsed.has(code) || !isFar(item) || !own || !voted || !vote || vote.code === code) return [];
    const distance = gateDistance(colour, voted);
    const gain = gateDistance(colour, own) - distance;
    if (vote.votes < setting('LEG_MONO_VOTES') || distance > setting('LEG_MONO_DE')) return [];
    if (gain < setting('LEG_MONO_MARG') || chromaOf(voted) < setting('LEG_MONO_WHITE')) return [];
    // The vote needn't name the nearest bead, but it must not trail it by LEG_MONO_PV or more.
    const nearest = nearestTwo(READABLE, (bead) => gateDistance(colour, bead));
    const isOutdone =
      nearest && nearest.code !== vote.code && distance - nearest.distance >= setting('LEG_MONO_PV');
    return isOutdone ? [] : [{ item, code: vote.code, gain }];
  });
  applyMoves(moves, (item, code) => {
    item.code = code;
    // The mark lets the code past the colour check in acceptedCode and ends up as `hiMono` on a
    // block without a quantity.
    item.isPromoted = true;
  });
}
