import type { BeadingProgress, BeadingSession } from '../pattern/beading.ts';
import type { ColorEntry } from '../pattern/types.ts';

export type MarkMode = 'off' | 'single' | 'region' | 'box';

/** The beading guide's state. Positions are in cells; a mark is a cell as row × `cols` + column. */
export interface BeadingGuide {
  cols: number;
  rows: number;
  /** The session's own rows and colours. */
  hexGrid: BeadingSession['pixelGrid'];
  colorMap: BeadingSession['colorMap'];
  /** The order in which colours are beaded. */
  list: ColorEntry[];
  /** Pegs on a side of the board. */
  board: number;
  /** The pattern's first cell in board coordinates, which count the margin: the first peg is 1. */
  firstColumn: number;
  firstRow: number;

  /** Layout pixels a cell, and where board coordinate 0 lies on the screen. */
  scale: number;
  panX: number;
  panY: number;
  fitScale: number;

  /** Null while all colours are lit. */
  currentHex: string | null;
  done: Set<string>;
  showCode: boolean;
  countMode: BeadingProgress['countMode'];
  locked: boolean;
  compare: boolean;
  mirrored: boolean;
  lines: {
    on: boolean;
    /** A dashed or solid line after every so many cells. */
    dash: number;
    solid: number;
    offX: number;
    offY: number;
    colour: string;
    width: number;
  };
  /** `active` and `done` hold positions in walking order. */
  block: {
    on: boolean;
    width: number;
    height: number;
    dir: 'left' | 'right';
    active: number;
    done: Set<number>;
  };
  mark: { mode: MarkMode; set: Set<number> };
  /** Seconds of earlier spans, and when the running span began. */
  timer: { seconds: number; since: number; running: boolean };
  box: DraggedBox | null;
}

/** From the cell where the finger came down to the one under it now. */
export interface DraggedBox {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}
