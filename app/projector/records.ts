import * as v from 'valibot';
import { listOf } from '../shell/lenient.ts';
import { changeRecord, readRecord, readText, removeText, writeRecord, writeText } from '../shell/storage.ts';
import type { ProjectorConnection } from './protocol.ts';

const NOTIFY_URL = 'zqlt_notify_url';
const FRAME_URL = 'zqlt_frame_url';
const TOKEN = 'zqlt_proj_token';
const CALIBRATION = 'zqlt_proj_calib';
const ASPECT_X = 'projAspectX';
const BOARDS = 'zqlt_saved_boards';

export const readConnection = (): ProjectorConnection => ({
  notifyUrl: readText(NOTIFY_URL) ?? '',
  frameUrl: readText(FRAME_URL) ?? '',
  token: readText(TOKEN) ?? '',
});

export const isKnown = ({ notifyUrl, frameUrl }: ProjectorConnection): boolean =>
  notifyUrl !== '' && frameUrl !== '';

export function storeToken(token: string): void {
  writeText(TOKEN, token);
}

export function storeBases(notifyUrl: string, frameUrl: string): void {
  writeText(FRAME_URL, frameUrl);
  writeText(NOTIFY_URL, notifyUrl);
}

export function forgetConnection(): void {
  for (const key of [NOTIFY_URL, FRAME_URL, TOKEN]) removeText(key);
}

const POINTS = 9;
const unmoved = () => Array.from({ length: POINTS }, () => ({ dx: 0, dy: 0 }));

const calibrationSchema = () =>
  v.object({
    /**
     * Offsets of the calibration points, a 3 × 3 grid row by row, in fractions of the drawn board's width and height.
     * Only the four corners ever move.
     */
    nine: v.fallback(
      v.pipe(v.array(v.object({ dx: v.number(), dy: v.number() })), v.length(POINTS)),
      unmoved,
    ),
    /** Shift of the whole grid, in the same fractions. */
    panGX: v.fallback(v.number(), 0),
    panGY: v.fallback(v.number(), 0),
    /** Scale and horizontal stretch that the box applies, in percent. */
    scale: v.fallback(v.number(), 100),
    aspectX: v.fallback(v.number(), () => Number(readText(ASPECT_X)) || 100),
  });

export type ProjectorCalibration = v.InferOutput<ReturnType<typeof calibrationSchema>>;

/** The stored calibration; whatever of it can't be read counts as untouched. */
export function readCalibration(): ProjectorCalibration {
  return readRecord(CALIBRATION, calibrationSchema()) ?? untouchedCalibration();
}

export const untouchedCalibration = (): ProjectorCalibration => v.parse(calibrationSchema(), {});

export function writeCalibration({ nine, panGX, panGY, scale, aspectX }: ProjectorCalibration): void {
  writeRecord(CALIBRATION, { nine, panGX, panGY, scale, aspectX });
}

export function writeAspectX(percent: number): void {
  writeText(ASPECT_X, String(percent));
}

export const MOST_PEGS = 200;
const side = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(MOST_PEGS));
const boardSchema = v.object({ cols: side, rows: side });
export type BoardSize = v.InferOutput<typeof boardSchema>;

/** The board sizes that the user has saved, in the order saved. */
export const readSavedBoards = (): BoardSize[] => readRecord(BOARDS, listOf(boardSchema)) ?? [];

export const saveBoard = (board: BoardSize): boolean =>
  changeRecord(BOARDS, listOf(boardSchema), (boards) => [...(boards ?? []), board]);

/** Traces for support: when the page was last opened, and what was last asked of the remote. The app never reads them. */
export function notePageOpen(): void {
  writeRecord('zqlt_pageopen', { t: Date.now() });
}

export function notePassthrough(on: boolean, calib: boolean): void {
  writeRecord('zqlt_pt', { on, calib, asm: true, t: Date.now() });
}
