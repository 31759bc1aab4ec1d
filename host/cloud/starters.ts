import { readFileSync } from 'node:fs';
import type { Client } from '@libsql/client';
import { BEAD_COLOURS } from '../../lane/palettes.ts';
import { countBeads, type GridData } from './grid.ts';
import { insertPattern } from './patterns.ts';

/** A pattern that the library starts with, drawn in letters; a point is a bare peg. */
interface Starter {
  id: string;
  title: string;
  theme: string;
  /** Letter → bead. */
  beads: Record<string, string>;
  rows: string[];
}

const HEX = new Map(BEAD_COLOURS.mard.map(({ name, hex }) => [name, hex]));

/** Nobody shall meet an empty library. A starter that was taken down since stays away. */
export async function addStarters(database: Client): Promise<void> {
  const starters: Starter[] = JSON.parse(readFileSync(new URL('./starters.json', import.meta.url), 'utf8'));
  const rows = starters.map(({ id, title, theme, ...drawn }) =>
    insertPattern({ id, title, theme, nick: 'Muvo', grid: gridOf(drawn) }),
  );
  await database.batch(rows, 'write');
}

function gridOf({ beads, rows }: Pick<Starter, 'beads' | 'rows'>): GridData {
  const colours = Object.values(beads).map((name) => ({ name, hex: HEX.get(name) ?? '' }));
  const pixelGrid = rows.map((row) => [...row].map((letter) => HEX.get(beads[letter]) ?? ''));
  const colorMap = countBeads(pixelGrid, Object.fromEntries(colours.map((colour) => [colour.hex, colour])));
  return { w: rows[0].length, h: rows.length, colorMap, pixelGrid };
}
