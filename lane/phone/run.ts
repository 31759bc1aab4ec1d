/*
 * Runs a chart through an ordered list of stages that share one run state, until a stage leaves an
 * answer. recognizeVozazo obtains the models and the picture once, then calls readOnce for up to
 * three attempts. Stages note in the attempt what their lattice was based on, and those notes
 * decide whether another attempt is made and what it must do without.
 */
import { type EngineContext, forNewRun } from '../core/context.ts';
import { getSessions, giveTextModels } from '../core/model-sessions.ts';
import { decodeImage } from '../image/decode.ts';
import type { RgbImage } from '../image/types.ts';
import { breathe } from './breathe.ts';
import { readBeads } from './cells/own-key.ts';
import type { LaneOptions, PhoneSessions } from './options.ts';
import { decline, isOverBudget, logLine } from './progress.ts';
import type { LaneAnswer } from './result.ts';
import { balance } from './stages/balance.ts';
import { chooseLattice } from './stages/choose-lattice.ts';
import { settleKey } from './stages/key.ts';
import { findLattice } from './stages/lattice.ts';
import { readLegend } from './stages/legend.ts';
import { rescueChips } from './stages/missed-chips.ts';
import { prepareResult } from './stages/prepare-result.ts';
import { readAllCells } from './stages/read-cells.ts';
import { requireLegible, requireStraight } from './stages/readable.ts';
import { refineLattice } from './stages/refine-lattice.ts';
import { readTitle } from './stages/title.ts';
import { type Attempt, createPhoneRun, type PhoneRun } from './state.ts';

/**
 * A stage passes its results on through `run`. Setting `run.answer` ends the attempt, and null
 * counts as an answer: the chart is given up.
 */
export type PhoneStage = (ctx: EngineContext, run: PhoneRun) => Promise<void> | void;

/** How a chart is read on a phone, in this order, up to the first stage that leaves an answer. */
export const PHONE_STAGES: Readonly<Record<string, PhoneStage>> = {
  straight: requireStraight,
  lattice: findLattice,
  title: readTitle,
  beads: readBeads,
  legible: requireLegible,
  legend: readLegend,
  'missed chips': rescueChips,
  key: settleKey,
  'chosen lattice': chooseLattice,
  'refined lattice': refineLattice,
  settled: requireLattice,
  prepare: prepareResult,
  cells: readAllCells,
  balance,
};

type Picture = Omit<RgbImage, 'scale'> & { scale?: number };

/**
 * Reads a chart as phones do: its lattice and key, and unless `prepareOnly` its cells. Null when it had better be read
 * another way. A lattice that printed numbers gave can be wrong in ways that only the key tells, so when such an attempt
 * ends without an answer another one does without them.
 */
export async function recognizeVozazo(
  engine: EngineContext,
  imgBuf: Uint8Array | null,
  options: LaneOptions = {},
  stages = PHONE_STAGES,
): Promise<LaneAnswer | null> {
  const sessions = options.sessions ?? (await getSessions(engine));
  // Without the text reader and its dictionary no stage runs, and the caller gets null.
  if (!sessions.ppRec || !sessions.ppDict) return null;
  giveTextModels(engine, sessions);
  const picture = await pictureOf(engine, imgBuf, options);
  const read = (attempt: Attempt) => readOnce(engine, { options, attempt, sessions, picture }, stages);

  // Kept here because the stages write into this object, and the conditions below read what they
  // left.
  const attempt: Attempt = {};
  let answer = await read(attempt);
  if (!answer && attempt.tookSeededRulers) {
    attempt.withoutLines = true;
    // The note is about the attempt just ended. Left in place, it would start a further attempt
    // even if the second one took no rulers.
    delete attempt.tookRulers;
    answer = await read(attempt);
  }
  if (answer || !attempt.tookRulers || !engine.setting('VOZAZO_GEOPP')) return answer;
  logLine(engine, 'PP几何下游拒服，回退 locate 几何重试');
  // Starts from a fresh object, and its result is final whatever it notes.
  return read({ withoutRulers: true });
}

async function pictureOf(
  ctx: EngineContext,
  file: Uint8Array | null,
  { rgb, w, h, scale }: LaneOptions,
): Promise<Picture> {
  // Pixels win over the file when both are given. A zero or absent width or height falls through
  // to the file, and with no file either this throws.
  if (rgb && w && h) return { rgb, w, h, ...(scale !== undefined && { scale }) };
  if (!file) throw new Error('no picture to read');
  return decodeImage(ctx, file);
}

interface Start {
  options: LaneOptions;
  attempt: Attempt;
  sessions: PhoneSessions;
  picture: Picture;
}

async function readOnce(
  engine: EngineContext,
  start: Start,
  stages: Readonly<Record<string, PhoneStage>>,
): Promise<LaneAnswer | null> {
  const ctx = forNewRun(engine);
  // Every attempt gets a new state and start time, so the `ms` of an answer doesn't include
  // earlier attempts.
  const run = createPhoneRun({ ...start, t0: ctx.host.now() });
  // The order is that in which the names were added to the object. A name that looks like a whole
  // number would jump to the front.
  for (const stage of Object.values(stages)) {
    await breathe();
    await stage(ctx, run);
    // Compares with undefined, since null must stop the run as well.
    if (run.answer !== undefined) return run.answer;
  }
  return null;
}

/** What comes after needs a lattice. */
function requireLattice(ctx: EngineContext, run: PhoneRun): void {
  // The stages after this one are reached only with a chosen lattice and time left in the budget.
  if (!run.choice) decline(ctx, run, whyNoLattice(ctx, run));
  else if (isOverBudget(ctx, run)) decline(ctx, run, '几何段超时');
}

/**
 * Keeps the log line short; the full number of codes is logged beside the names.
 */
const CODES_NAMED = 22;

function whyNoLattice(ctx: EngineContext, { key, selector }: PhoneRun): string {
  const codes = [...key.codes].slice(0, CODES_NAMED).join(',');
  const threshold = ctx.setting('VOZAZO_RING_MIN');
  return `几何候选全灭(阈${threshold}) 图例${key.codes.size}键/申报${key.sum} ${codes} | ${JSON.stringify(selector)}`;
}
