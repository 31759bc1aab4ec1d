import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import { sharesColumn } from '../../image/pixel-box.ts';
import type { Block } from './blocks.ts';
import { height, type LegendEntry, sharesRow } from './entry.ts';
import { readAsCount } from './expected-print.ts';
import { type Wording, wordsOf } from './wording.ts';

/** However a picture was passed around, no bead's colour comes out so far off. */
const OTHER_BEAD = 48;

/** Blocks that stand among those of a key's entries, but have none. */
export function unnamedBlocks(entries: readonly LegendEntry[], blocks: readonly Block[]): Block[] {
  const isNamed = (block: Block) =>
    entries.some(({ box }) => sharesRow(box, block) && sharesColumn(box, block));
  const isAmongOthers = (block: Block) =>
    entries.some(
      ({ box, colour }) =>
        colour && sharesRow(box, block) && Math.abs(height(box) - height(block)) <= 0.25 * height(box),
    );
  return blocks.filter((block) => !isNamed(block) && isAmongOthers(block));
}

/**
 * The entries of blocks whose code can't be read: they stand among the others, and have the colour of one of the grid's
 * beads that the key lacks.
 */
export function nameUnreadBlocks(
  entries: readonly LegendEntry[],
  blocks: readonly Block[],
  wordings: readonly Wording[],
  counts: ReadonlyMap<string, number>,
): LegendEntry[] {
  const named = new Set(entries.map(({ code }) => code));
  const beads = [...counts.keys()].flatMap((code) => {
    const bead = MARD.get(code);
    return bead ? [[code, bead] as const] : [];
  });
  return unnamedBlocks(entries, blocks).flatMap((block): LegendEntry[] => {
    const distanceTo = (bead: Rgb) => colourDistance(bead, block.colour);
    const open = nearestTwo(
      beads.filter(([code]) => !named.has(code)),
      distanceTo,
    );
    if (!open || open.distance > Math.min(OTHER_BEAD, 0.6 * open.second)) return [];
    // Some legends part a colour's beads among several blocks.
    if (nearestTwo(beads, distanceTo)?.code !== open.code) return [];
    const { code } = open;
    named.add(code);
    const count = counts.get(code);
    const lines = wordings.filter(({ on }) => on === block).map((line) => readAsCount(line, code, count));
    const counted = lines.find(({ text }) => wordsOf(text).quantity === count) ?? null;
    const line = counted ?? lines[0] ?? { ...block, on: block, text: '', sure: 0, chanceOf: () => 0 };
    return [
      {
        code,
        quantity: counted && (count ?? null),
        colour: block.colour,
        box: block,
        codeSure: 0,
        quantitySure: 0,
        line,
        quantityLine: counted,
      },
    ];
  });
}
