import { type Bucket, type Buckets, bucketsOf, nearestBucket } from '../../cells/buckets.ts';
import { haveOwnColours } from '../../cells/own-colours.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { breathe } from '../breathe.ts';
import { cellCode } from '../codes.ts';
import type { Key } from '../key.ts';
import { decline } from '../progress.ts';
import type { PhoneRun } from '../state.ts';
import { bodyColours } from './body-colours.ts';
import { findMark } from './marks.ts';
import { type Cell, cellAt } from './print.ts';
import { readCells } from './read.ts';
import { readTogether } from './together.ts';

const SURE = 0.6;
/** A wrong lattice cuts through the codes, and few of them can be read. */
const LEGIBLE = 0.6;

const LOOKED_AT = 300;

/** Where a lattice may have taken a ruler for cells. */
const isOuter = ({ column, row }: Cell, { cols, rows }: GridGeometry): boolean =>
  Math.min(column, row, cols - 1 - column, rows - 1 - row) < 2;

/** Reads the cells of the lattice found, where a model reads them well: they tell what to expect of the chart's key. */
export async function readBeads(ctx: EngineContext, run: PhoneRun): Promise<void> {
  if (!run.sessions.cell) return;
  const { cols, rows } = run.loc;
  const cells = Array.from({ length: cols * rows }, (_, i) => cellAt(i, cols));
  await readTogether(ctx, run, run.sessions.cell);
  const reads = await readCells(ctx, run, run.loc, cells);
  const silent = cells.filter((cell, i) => !reads[i].text && !isOuter(cell, run.loc));
  const step = Math.ceil(silent.length / LOOKED_AT);
  run.mark = findMark(
    run.picture,
    run.loc,
    silent.filter((_, i) => i % step === 0),
  );
  const codes = reads.map(({ text, conf }) => {
    const code = conf >= SURE ? cellCode(text) : null;
    return code && MARD.has(code) ? code : null;
  });
  const read = codes.filter(Boolean).length;
  if (!read || read < LEGIBLE * reads.filter(({ text }) => text).length) return;
  await breathe();
  const colours = bodyColours(run.picture, run.loc).map(({ colour }) => colour);
  if (haveOwnColours(codes, colours)) run.beads = bucketsOf(codes, colours);
  else decline(ctx, run, '色号与颜色不符');
}

/** Beads of one colour whose declared quantity they make up together have one code. */
const ALIKE = 12;

function isMisread(bucket: Bucket, all: Buckets, { declared }: Key): boolean {
  const isRight = (other: Bucket) => {
    const missing = (declared.get(other.code) ?? 0) - other.cells.length;
    return other !== bucket && bucket.cells.length <= 1.1 * missing;
  };
  return nearestBucket(all, bucket.colour, isRight).apart < ALIKE;
}

/** Adds the codes of cells that the legend's readers missed; all of them to an empty key. */
export function addMissed(key: Key, beads: Buckets): void {
  const byCount = [...beads.values()].sort((a, b) => b.cells.length - a.cells.length);
  for (const bucket of byCount) {
    const { code } = bucket;
    if (key.codes.has(code) || isMisread(bucket, beads, key)) continue;
    key.codes.add(code);
    key.unverified.push(code);
    key.colours.set(code, MARD.get(code) as Rgb);
  }
}
