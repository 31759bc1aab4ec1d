import { normalCodeOf } from '../../cells/model.ts';
import { colourDistance } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { SAME_BEAD } from '../chips/body.ts';
import type { StripItem } from './item.ts';
import { type ItemReading, sureScores } from './read-items.ts';

export interface ReadItem {
  item: StripItem;
  reading: ItemReading;
}

/** No bead's colour comes out so far off, however a picture was passed around. */
const OTHER_BEAD = 30;

/** Lists show each bead in its own colour: a code that hasn't its bead's is the like one that has it. */
export function namedByColour(read: readonly ReadItem[]): ReadItem[] {
  const codes = new Set(read.map(({ reading }) => normalCodeOf(reading, 0)));
  return read.map(({ item, reading }) => {
    const code = normalCodeOf(reading, 0);
    const distanceTo = (other: string): number => {
      const bead = MARD.get(other);
      return bead ? colourDistance(bead, item.colour) : Number.POSITIVE_INFINITY;
    };
    if (distanceTo(code) < OTHER_BEAD) return { item, reading };
    const near = [...MARD.keys()]
      .filter((other) => distanceTo(other) <= SAME_BEAD && !codes.has(other))
      .sort((a, b) => distanceTo(a) - distanceTo(b));
    const other = near.find((name) => isAlike(name, code)) ?? (near.length === 1 ? near[0] : null);
    return { item, reading: other ? { ...reading, ...sureScores(other) } : reading };
  });
}

/** Whether one code may be misread as the other: they share the letter or the number. */
const isAlike = (one: string, other: string): boolean =>
  one[0] === other[0] || one.slice(1) === other.slice(1);
