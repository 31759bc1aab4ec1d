/** What a chart's title declares; it may not say how many colours and beads the chart has. */
export interface DeclaredSize {
  cols: number;
  rows: number;
  colors: number | null;
  total: number | null;
}

/** What one stage of a run leaves for a later one. Every run gets a fresh record, so two runs never mix. */
export interface RunState {
  /** Per axis, how clearly the lattice's pitch won; missing where there was nothing to choose between. */
  pitchLeads: { X?: number; Y?: number };
  /** What the chart's title declares of it, where that had to be read. */
  title: DeclaredSize | null;
  /** How many beads it counts; most titles say that, also without a size. */
  titleBeads: number | null;
  /** The rows of the legend's blocks that carry quantities, and how many blocks there are. */
  qtyRegion: { y0: number; y1: number; n: number } | null;
}

/** The lead of a pitch that had no rival. */
const UNRIVALLED = 9;

/** How clearly a lattice's pitch won on the axis where it did so less. */
export const pitchLead = ({ pitchLeads: { X = UNRIVALLED, Y = UNRIVALLED } }: RunState): number =>
  Math.min(X, Y);

/** The same where a pitch without a rival counts as unsure: on a photograph that is most often a frame or a stripe. */
export const leastLead = ({ pitchLeads: { X = 0, Y = 0 } }: RunState): number => Math.min(X, Y);

export const createRunState = (): RunState => ({
  pitchLeads: {},
  title: null,
  titleBeads: null,
  qtyRegion: null,
});
