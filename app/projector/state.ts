import { type BeadingSession, placeOnBoard } from '../pattern/beading.ts';
import { beadTotal } from '../pattern/counts.ts';
import type { BoardSize, ProjectorCalibration } from './records.ts';

/** A colour of the pattern, as a step of the beading. */
export interface ColourStep {
  hex: string;
  code: string;
  count: number;
}

export type SortMode = 'cur' | 'total-desc' | 'code' | 'total-asc';
export type Panel = 'brightness' | 'calib' | 'screen' | 'pan';
export type Direction = 'up' | 'down' | 'left' | 'right';
export type Turn = 0 | 90 | 180 | 270;

/** How the pattern is drawn. Sizes are in percent, line widths in frame pixels. */
export interface ScreenSettings {
  /** What the lit colour is drawn in: itself, white, or `customColor`. */
  colorMode: 'orig' | 'white' | 'custom';
  customColor: string;
  rotate: Turn;
  mirror: boolean;
  bgColor: string;
  gridOn: boolean;
  gridColor: string;
  gridWidth: number;
  /** Extra lines every `auxGap` cells. */
  auxGridOn: boolean;
  auxGap: number;
  auxWidth: number;
  auxColor: string;
  /** Beads that fill their cells; else squares or discs with a gap between them. */
  seamless: boolean;
  square: boolean;
  outerScale: number;
  innerHollow: number;
  legendOn: boolean;
  legendSize: number;
  /** 0 is the frame's left side, 100 its right side. */
  legendX: number;
  /** Colours that are not lit are darkened; else they are hidden. */
  relativeHl: boolean;
  customHlOn: boolean;
  customHlColor: string;
}

const defaultScreen = (): ScreenSettings => ({
  colorMode: 'orig',
  customColor: '#00ff00',
  rotate: 0,
  mirror: false,
  bgColor: '#000000',
  gridOn: false,
  gridColor: '#000000',
  gridWidth: 0.2,
  auxGridOn: false,
  auxGap: 10,
  auxWidth: 0.5,
  auxColor: '#ff3b30',
  seamless: false,
  square: true,
  outerScale: 100,
  innerHollow: 0,
  legendOn: true,
  legendSize: 100,
  legendX: 100,
  relativeHl: true,
  customHlOn: false,
  customHlColor: '#ff2d92',
});

export const STEPS = [0.1, 0.5, 1, 3, 5];

/** The corners by their place among the nine calibration points: top left, top right, bottom left, bottom right. */
export const pointOfCorner = (corner: number): number => [0, 2, 6, 8][corner];

/** How the projected board is fitted to the real one. Board sizes are in pegs. */
export interface CalibrationState extends ProjectorCalibration {
  board: number;
  /** A board of `cols` × `rows` lies under the light in place of a square one. */
  customOn: boolean;
  cols: number;
  rows: number;
  activePoint: number;
  /** What the arrows move: the chosen corner, or the whole grid. */
  target: 'point' | 'pan';
  /** Position in `STEPS`, which are in cells. */
  stepIndex: number;
  pattern: 'diag' | 'stagger';
  patternColor: string;
  scatter: boolean;
}

const defaultCalibration = (board: number, stored: ProjectorCalibration): CalibrationState => ({
  ...stored,
  board,
  customOn: false,
  cols: 52,
  rows: 52,
  activePoint: 0,
  target: 'point',
  stepIndex: 1,
  pattern: 'diag',
  patternColor: '#34c759',
  scatter: true,
});

export const boardDims = ({ customOn, cols, rows, board }: CalibrationState): BoardSize =>
  customOn ? { cols, rows } : { cols: board, rows: board };

export interface ProjectorPageState {
  /** Whether the box counts as reachable. */
  connected: boolean;
  showMenu: boolean;
  showTips: boolean;
  tipsInput: string;
  activePanel: Panel | null;
  colours: ColourStep[];
  sortMode: SortMode;
  /** The lit colour's position in `colours`; -1 lights all of them. */
  litIndex: number;
  totalCount: number;
  /** Colours marked as done, in lower case. */
  doneColours: Set<string>;
  /** The box's light, 1 to 10. */
  brightness: number;
  /** The peg under the pattern's top left cell. */
  panX: number;
  panY: number;
  screen: ScreenSettings;
  calib: CalibrationState;
}

/** The page as each opening finds it. */
export function openingState(
  { colorMap, cols, rows, anchorPos, boardSize }: BeadingSession,
  stored: ProjectorCalibration,
): Omit<ProjectorPageState, 'connected'> {
  const [panX, panY] = placeOnBoard(cols, rows, boardSize, anchorPos);
  const colours = [...colorMap.values()].map(({ hex, name, count }) => ({ hex, code: name || hex, count }));
  return {
    showMenu: false,
    showTips: false,
    tipsInput: '',
    activePanel: null,
    colours: sortColours(colours, 'cur'),
    sortMode: 'cur',
    litIndex: -1,
    totalCount: beadTotal(colorMap),
    doneColours: new Set(),
    brightness: 10,
    panX,
    panY,
    screen: defaultScreen(),
    calib: defaultCalibration(boardSize, stored),
  };
}

/** While the calibration panel is open, the frame shows the calibration picture and the remote moves corners. */
export const inCalibration = ({ activePanel }: ProjectorPageState): boolean => activePanel === 'calib';

/** The position `step` further in the cycle of all colours lit, first colour, …, last colour. */
export function stepFrom({ litIndex, colours }: ProjectorPageState, step: 1 | -1): number {
  const positions = colours.length + 1;
  return ((litIndex + 1 + step + positions) % positions) - 1;
}

/** The colour that is lit, and its neighbours in the cycle; none stands for all colours lit. */
export function litColours(page: ProjectorPageState) {
  const { colours, litIndex } = page;
  return {
    lit: colours[litIndex],
    before: colours[stepFrom(page, -1)],
    after: colours[stepFrom(page, 1)],
  };
}

export const isDone = ({ doneColours }: ProjectorPageState, hex: string): boolean =>
  doneColours.has(hex.toLowerCase());

/** The next colour to bead after the lit one, from the top again at the end; -1 when all are done. */
export function nextUndone(page: ProjectorPageState): number {
  const { colours, litIndex } = page;
  const order = colours.map((_, i) => (litIndex + 1 + i) % colours.length);
  return order.find((position) => !isDone(page, colours[position].hex)) ?? -1;
}

/** Equal ones keep their order. */
export function sortColours(list: readonly ColourStep[], mode: SortMode): ColourStep[] {
  return [...list].sort((one, other) => {
    if (mode === 'code') return one.code.localeCompare(other.code);
    return mode === 'total-asc' ? one.count - other.count : other.count - one.count;
  });
}
