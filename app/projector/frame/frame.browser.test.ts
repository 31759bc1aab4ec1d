/*
 * Checks the projection by its pixels: patterns written as letters are drawn into a real canvas,
 * and the middle of each peg is read back as a letter. Comparing rows of letters thus covers
 * placement, colours and warp together. The later tests call the board geometry, the warp solver
 * and the scattered blocks directly.
 */
import { expect, test } from 'vitest';
import type { BeadingSession } from '../../pattern/beading.ts';
import { untouchedCalibration } from '../records.ts';
import { openingState, type ProjectorPageState, type ScreenSettings } from '../state.ts';
import { boardGeometry, FRAME_H, FRAME_W } from './geometry.ts';
import { renderFrame } from './render.ts';
import { staggerBlocks } from './stagger-blocks.ts';
import { calibratedBoard, solveUnitToQuad, warpPoint } from './warp.ts';

/**
 * Pure primaries, so the strongest channel alone tells which letter a peg shows.
 */
const COLOURS: Record<string, string> = { r: '#FF0000', g: '#00FF00', b: '#0000FF' };

/**
 * Any other character leaves its place empty. Rows must be equally long, since the first one sets
 * `cols`.
 */
function sessionOf(rows: string[], boardSize: number): BeadingSession {
  const colorMap: BeadingSession['colorMap'] = new Map();
  const pixelGrid = rows.map((row) =>
    [...row].map((letter) => {
      const hex = COLOURS[letter];
      if (!hex) return null;
      colorMap.set(hex, { hex, name: letter, count: (colorMap.get(hex)?.count ?? 0) + 1 });
      return hex;
    }),
  );
  return { pixelGrid, colorMap, cols: rows[0].length, rows: rows.length, anchorPos: 'mid', boardSize };
}

/**
 * `screen` overrides the opening settings first; `change` then alters the page in other ways,
 * before the frame is drawn.
 */
function project(
  rows: string[],
  screen: Partial<ScreenSettings>,
  change: (page: ProjectorPageState) => void = () => {},
) {
  const session = sessionOf(rows, 9);
  const page = { ...openingState(session, untouchedCalibration()), connected: false };
  Object.assign(page.screen, screen);
  change(page);
  const canvas = new OffscreenCanvas(FRAME_W, FRAME_H);
  const context = canvas.getContext('2d') as unknown as CanvasRenderingContext2D;
  renderFrame(context, page, { grid: session.pixelGrid, cols: session.cols, rows: session.rows });
  // The board is worked out anew to know where to sample, so the 150 pixels reserved must agree
  // with what `renderFrame` leaves for the legend.
  const board = calibratedBoard(boardGeometry(page.calib, 150), page.calib);
  /** What the light says on each peg: the letter of its colour, or a dot for none. */
  return Array.from({ length: 9 }, (_, row) =>
    Array.from({ length: 9 }, (_, column) => {
      const { x, y } = warpPoint(board, (column + 0.5) / 9, (row + 0.5) / 9);
      const [red, green, blue] = context.getImageData(Math.floor(x), Math.floor(y), 1, 1).data;
      // The threshold separates lit from dimmed: brightened green (89,255,89) spans 166 and
      // counts, whereas green darkened to a quarter spans 64 and reads as a dot.
      if (Math.max(red, green, blue) - Math.min(red, green, blue) < 100) return '.'; // also the white edge
      return red > green && red > blue ? 'r' : green > blue ? 'g' : 'b';
    }).join(''),
  );
}

const DARK = '.........';

test('however the pattern is turned, mirrored or warped, every bead meets its peg', () => {
  // The shape has no symmetry, so a wrong turn or mirroring shows. Turned clockwise, its left
  // column r, r, r, b, read from the bottom, becomes the top row `brrr`.
  const flag = ['rgb', 'r..', 'r..', 'b..'];
  const upright = [DARK, DARK, '...rgb...', '...r.....', '...r.....', '...b.....', DARK, DARK, DARK];
  const turned = [DARK, DARK, '..brrr...', '.....g...', '.....b...', DARK, DARK, DARK, DARK];
  const mirrored = [DARK, DARK, '..rrrb...', '..g......', '..b......', DARK, DARK, DARK, DARK];
  expect(project(flag, {})).toEqual(upright);
  expect(project(flag, { rotate: 90 })).toEqual(turned);
  expect(project(flag, { rotate: 90, mirror: true })).toEqual(mirrored);
  // Moves two of the nine calibration points. The letters must stay the same because the samples
  // are taken through the same warp.
  const bent = project(flag, { rotate: 90, mirror: true }, ({ calib }) => {
    calib.nine[0] = { dx: 0.4, dy: 0.2 };
    calib.nine[8] = { dx: 0.5, dy: 1 };
  });
  expect(bent).toEqual(mirrored);
});

test('the colour in hand shines, the others are darkened or hidden, and the ones done step back', () => {
  const row = ['rgb'];
  // One row of three beads lies in the middle of the 9 by 9 board: row 4, columns 3 to 5.
  const light = (change: (page: ProjectorPageState) => void, screen = {}) =>
    project(row, screen, change)[4].slice(3, 6);
  const second = (page: ProjectorPageState) => {
    page.litIndex = 1;
  };
  expect(light(second)).toBe('.g.');
  // The custom colour has red 255, green 45 and blue 146, and so reads as `r`.
  expect(light(second, { colorMode: 'custom', customColor: '#ff2d92' })).toBe('.r.');
  // No colour is lit here. Green at 0.3 of its strength falls below the threshold, while the other
  // two keep their full colour.
  expect(light(({ doneColours }) => doneColours.add('#00ff00'))).toBe('r.b');
});

// In the first case 650 pixels remain beside the legend: 104 pegs could have 6 each across but
// only 5 down, so `left` is (650 - 520) / 2 = 65. At 20 % the legend reserves 150 / 0.2 = 750; the
// remaining 50 pixels give less than one a peg, so the cell is held at 1 and `left` becomes -27.
test.each([
  ['104 with legend', {}, 150, { cell: 5, left: 65, top: 40 }],
  ['104 alone', {}, 0, { cell: 5, left: 140, top: 40 }],
  ['a small board keeps its pitch', { board: 52 }, 150, { cell: 5, left: 195, top: 170 }],
  ['a large one shrinks', { customOn: true, cols: 200, rows: 200 }, 150, { cell: 3, left: 25, top: 0 }],
  ['a wide one', { customOn: true, cols: 150, rows: 100 }, 150, { cell: 4, left: 25, top: 100 }],
  ['box at 50 %', {}, 300, { cell: 4, left: 42, top: 92 }],
  ['box at 20 %', {}, 750, { cell: 1, left: -27, top: 248 }],
])('the board lies in the frame: %s', (_, calib, reserve, expected) => {
  const { calib: opened } = openingState(sessionOf(['r'], 104), untouchedCalibration());
  expect(boardGeometry({ ...opened, ...calib }, reserve)).toMatchObject(expected);
});

// Three of these corners lie on the line x + y = 8, and no perspective can bring a square's
// corners there.
test('corners on one line have no warp', () => {
  expect(
    solveUnitToQuad([
      { x: 0, y: 0 },
      { x: 8, y: 0 },
      { x: 4, y: 4 },
      { x: 0, y: 8 },
    ]),
  ).toBe(null);
});

// A board of 10 has only the fixed nine blocks; one of 104 gets 36 more.
test('blocks are scattered only where there is room between the fixed nine', () => {
  expect([10, 104].map((side) => staggerBlocks(side, side, '#fff').length)).toEqual([9, 9 + 36]);
});
