import type { BeadingOptions, BeadingProgress, BeadingSession } from '../pattern/beading.ts';
import { boardFor, placeOnBoard } from '../pattern/beading.ts';
import { byCount, countBead } from '../pattern/counts.ts';
import type { PixelData } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import { mirrorGeometry, PAD } from './board-geometry.ts';
import { timerSeconds } from './clock.ts';
import { firstUndone } from './flow.ts';
import type { BeadingGuide } from './types.ts';

/** The pattern as it is handed to the guide's neighbours. */
export function createSession(pattern: PixelData, { boardSize, anchorPos }: BeadingOptions): BeadingSession {
  const { cols, rows, pixelColors } = pattern;
  const colorMap: BeadingSession['colorMap'] = new Map();
  const pixelGrid = Array.from({ length: rows }, (_, y) =>
    Array.from({ length: cols }, (_, x) => {
      const bead = pixelColors[y]?.[x];
      if (!bead?.hex) return null;
      countBead(colorMap, { hex: bead.hex, name: bead.name || bead.hex });
      return bead.hex;
    }),
  );
  return {
    pixelGrid,
    colorMap,
    cols,
    rows,
    anchorPos: anchorPos ?? 'mid',
    boardSize: boardSize || boardFor(cols, rows),
  };
}

export function createGuide(session: BeadingSession): BeadingGuide {
  const { cols, rows, boardSize: board } = session;
  const [column, row] = placeOnBoard(cols, rows, board, session.anchorPos);
  return {
    cols,
    rows,
    hexGrid: session.pixelGrid,
    colorMap: session.colorMap,
    list: byCount(session.colorMap),
    board,
    firstColumn: PAD + column,
    firstRow: PAD + row,
    scale: 1,
    panX: 0,
    panY: 0,
    fitScale: 1,
    currentHex: null,
    done: new Set(),
    showCode: true,
    countMode: 0,
    locked: false,
    compare: false,
    mirrored: false,
    lines: { on: false, dash: 5, solid: 10, offX: 0, offY: 0, colour: '#ef4444', width: 1 },
    block: {
      on: false,
      width: Math.min(26, cols),
      height: Math.min(26, rows),
      dir: 'left',
      active: -1,
      done: new Set(),
    },
    mark: { mode: 'off', set: new Set() },
    timer: { seconds: 0, since: 0, running: false },
    box: null,
  };
}

/** How far the beading has come, to be saved with its drawing. */
export function collectProgress(guide: BeadingGuide): BeadingProgress {
  const flags = (keys: Iterable<string | number>) =>
    Object.fromEntries([...keys].map((key) => [key, 1 as const]));
  const markKey = (cell: number) => `${cell % guide.cols},${Math.floor(cell / guide.cols)}`;
  const { block, mark, mirrored, showCode, countMode } = guide;
  return {
    v: 1,
    savedAt: Date.now(),
    colorDone: flags(guide.done),
    markedCells: flags([...mark.set].map(markKey)),
    timerSec: timerSeconds(guide.timer),
    blockOn: block.on,
    blockW: block.width,
    blockH: block.height,
    blockDir: block.dir,
    blockCurrent: block.active,
    blockDone: flags(block.done),
    mirrored,
    showColorCode: showCode,
    countMode,
  };
}

/** Puts a saved progress back into a guide that has just been created. */
export function applyProgress(guide: BeadingGuide, progress: BeadingProgress): void {
  // First, while nothing is marked: the saved marks and blocks are those of the mirrored view.
  if (progress.mirrored) mirrorGeometry(guide);
  guide.done = new Set(Object.keys(progress.colorDone).filter((hex) => guide.colorMap.has(hex)));
  for (const key of Object.keys(progress.markedCells)) {
    const [x, y] = key.split(',').map(Number);
    if (x >= 0 && x < guide.cols && y >= 0 && y < guide.rows) guide.mark.set.add(y * guide.cols + x);
  }
  guide.timer.seconds = progress.timerSec;
  assign(guide.block, {
    on: progress.blockOn,
    width: progress.blockW || guide.block.width,
    height: progress.blockH || guide.block.height,
    dir: progress.blockDir,
    active: Math.max(-1, progress.blockCurrent),
    done: new Set(Object.keys(progress.blockDone).map(Number)),
  });
  guide.showCode = progress.showColorCode;
  guide.countMode = progress.countMode;
  guide.currentHex = firstUndone(guide);
}

/** The guide's state; between two openings that of the last one, at first of an empty pattern. */
export let guideState = createGuide({
  pixelGrid: [],
  colorMap: new Map(),
  cols: 0,
  rows: 0,
  anchorPos: 'mid',
  boardSize: 0,
});

export function beginGuide(session: BeadingSession): void {
  guideState = createGuide(session);
}
