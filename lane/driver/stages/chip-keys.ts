import { type Bucket, type Buckets, bucketsOf } from '../../cells/buckets.ts';
import { countCells } from '../../cells/cell-codes.ts';
import { codeKey, normCode } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { dissolve, homeOf } from '../../corrections/dissolve.ts';
import { chipStripFind } from '../../legend/chips/find-strip.ts';
import { chipPaletteLegend } from '../../legend/chips/named.ts';
import { dropKey, marksOf } from '../../legend/legend.ts';
import type { RecognitionRun } from '../state.ts';

/** What a chart's chips say by their colours alone, where their print is too small to be read. */
interface Chips {
  codes: ReadonlySet<string>;
  bodies: readonly Rgb[];
}

const isCounted = ({ legend }: RecognitionRun): boolean => marksOf(legend).gridSynth === true;

/** Adds the codes that chips name by their colour to the key, and takes out what chips and cells contradict. */
export function addChipKeys(ctx: EngineContext, run: RecognitionRun): void {
  const { grid, legend, picture } = run;
  const { declared, unverified } = legend;
  if (!grid.bySpecialist || !declared || !ctx.setting('CHIP_PAL')) return;
  const strip = grid.chips ?? chipStripFind(ctx, picture, grid.loc);
  if (!strip) return;
  const counts = countCells(grid.codes);
  const { codes, bodies } = chipPaletteLegend(ctx, picture, strip, counts);
  if (!codes) return;
  const known = new Set(Object.keys(declared).map(codeKey));
  for (const code of new Set(codes)) {
    if (known.has(code)) continue;
    declared[code] = counts.get(code) ?? 1;
    unverified.add(code);
  }
  if (!ctx.setting('CHIP_ANCHOR')) return;
  const chips = { codes: new Set(codes), bodies };
  purgeKeys(ctx, run, chips);
  purgeGrid(ctx, run, chips);
}

const anchorsOf = (buckets: Buckets, { codes }: Chips): Bucket[] =>
  [...buckets.values()].filter(({ code }) => codes.has(code));

/** Takes rare codes out of the key that no chip has the colour of. */
function purgeKeys({ setting }: EngineContext, { grid, legend }: RecognitionRun, chips: Chips): void {
  const { declared } = legend;
  if (!declared) return;
  const buckets = bucketsOf(grid.codes, grid.colours);
  const anchors = anchorsOf(buckets, chips);
  const reach = setting('CHIP_ANCHOR_CD');
  for (const key of Object.keys(declared)) {
    const code = normCode(key);
    const bead = code && MARD.get(code);
    if (!code || !bead || chips.codes.has(code)) continue;
    const bucket = buckets.get(code);
    if (bucket && bucket.cells.length > setting('CHIP_ANCHOR_MAXN')) continue;
    const apart = Math.min(...chips.bodies.map((body) => colourDistance(body, bead)));
    // A key without beads does little harm.
    if (apart <= setting('CHIP_ANCHOR_BD') * (bucket ? 1 : 2)) continue;
    if (!bucket || dissolve(bucket, anchors, grid, declared, { reach })) dropKey(legend, key);
  }
}

/** Gives the cells of codes that neither chips nor key know to codes of chips that have their colour. */
function purgeGrid(ctx: EngineContext, run: RecognitionRun, chips: Chips): void {
  const { setting } = ctx;
  const { grid, legend } = run;
  const { declared } = legend;
  if (!declared) return;
  const buckets = bucketsOf(grid.codes, grid.colours);
  const anchors = anchorsOf(buckets, chips);
  const keys = new Set(Object.keys(declared).map(codeKey));
  const most = setting('CHIP_ANCHOR_MAXN');
  for (const bucket of buckets.values()) {
    if (!normCode(bucket.code) || chips.codes.has(bucket.code) || keys.has(bucket.code)) continue;
    if (bucket.cells.length <= most) {
      dissolve(bucket, anchors, grid, declared, { reach: setting('CHIP_ANCHOR_CD') });
    }
  }
  if (setting('SYNTH_RELABEL') && isCounted(run)) relabel(ctx, run, chips, buckets, anchors);
}

/** In a key made of counts, common codes may be misreadings, too: those with exactly the colour of a chip's code. */
function relabel(
  { setting }: EngineContext,
  { grid, legend }: RecognitionRun,
  chips: Chips,
  buckets: Buckets,
  anchors: readonly Bucket[],
): void {
  const { declared } = legend;
  const beads = grid.codes.filter((code) => code !== null);
  const named = beads.filter((code) => chips.codes.has(codeKey(code)));
  // Where the chips' codes were read in many cells, the reading is sound.
  if (!declared || !beads.length || named.length > setting('SYNTH_RELABEL_MAXFRAC') * beads.length) return;
  const reach = setting('SYNTH_RELABEL_CD') ?? setting('CHIP_ANCHOR_CD');
  for (const key of Object.keys(declared)) {
    const code = normCode(key);
    const bucket = code && buckets.get(code);
    if (!bucket || chips.codes.has(code) || bucket.cells.length <= setting('CHIP_ANCHOR_MAXN')) continue;
    const [nearest, next = Number.POSITIVE_INFINITY] = anchors
      .map(({ colour }) => colourDistance(colour, bucket.colour))
      .sort((a, b) => a - b);
    const isTwin =
      nearest <= setting('SYNTH_RELABEL_DOM') && next - nearest >= setting('SYNTH_RELABEL_MARGIN');
    const share = setting('SYNTH_RELABEL_FR');
    if (isTwin && dissolve(bucket, anchors, grid, declared, { reach, share })) dropKey(legend, key);
  }
}

/** Leaves no bead in the grid that a key made of its counts doesn't have. */
export function sweepOrphans({ setting }: EngineContext, run: RecognitionRun): void {
  const { grid, legend } = run;
  if (!setting('LEG_ORPHAN_SWEEP') || !grid.bySpecialist || !legend.declared || !isCounted(run)) return;
  const keys = new Set(Object.keys(legend.declared).map(codeKey));
  const anchors = [...bucketsOf(grid.codes, grid.colours).values()].filter(({ code }) => keys.has(code));
  for (const [cell, code] of grid.codes.entries()) {
    if (!code || !normCode(code) || keys.has(codeKey(code))) continue;
    grid.codes[cell] = homeOf(grid.colours[cell], anchors, setting('LEG_ORPHAN_CD'))?.code ?? null;
  }
}
