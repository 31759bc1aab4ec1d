/*
 * Decides which beads carry text and draws it: a number on a bead that is being counted, otherwise
 * its colour code. whatIsWritten applies the limits of scale and crowding, and its answer also
 * governs the holes in the beads. LabelLayer turns the visible area into a list of labels and
 * paints each distinct one as a sprite, which equal labels share.
 */
import { inkOn } from '../pattern/colour.ts';
import { clamp } from '../shell/clamp.ts';
import { cellRaster, type Surface } from './board-beads.ts';
import type { Written } from './board-cells.ts';
import { type Area, countBeads, overlap } from './board-geometry.ts';
import { MovingLayer, SpriteSheet } from './sprites.ts';
import type { BeadingGuide } from './types.ts';

/** Layout pixels a cell from which its text can be read. */
const CODES_FROM = 14;
const DIMMED_CODES_FROM = 20;
const NUMBERS_FROM = 9;

const DIMMED_INK = 'rgba(31,35,40,0.3)';

interface CellLabel {
  x: number;
  y: number;
  /** Kind, colour and text. */
  key: string;
}

/** While one colour is lit, the others stay quiet until their codes can be read with ease. */
export const whatIsWritten = ({ showCode, countMode, scale }: BeadingGuide, crowded: boolean): Written => ({
  lit: !crowded && ((showCode && scale >= CODES_FROM) || (countMode > 0 && scale >= NUMBERS_FROM)),
  dimmed: !crowded && showCode && scale >= DIMMED_CODES_FROM,
});

/** The codes and numbers on the beads. */
export class LabelLayer {
  private readonly layer = new MovingLayer();
  private readonly sprites = new SpriteSheet();

  draw({ context, ratio }: Surface, guide: BeadingGuide, written: Written, zooming: boolean): void {
    const { side, left, top, place, cellsIn } = cellRaster(guide, ratio);
    const { hexGrid, mirrored, scale, currentHex, showCode, countMode } = guide;
    const { on, active, width, height, dir } = guide.block;
    const { set: ticked } = guide.mark;
    // Counting keeps to the active block, so its place and shape matter only while both are in
    // use; otherwise this is false.
    const counted = countMode > 0 && on && active >= 0 && [active, width, height, dir].join();
    // Whatever changes the labels has to be listed here. The set of ticks can grow in place and
    // remain the same object, hence its size as well.
    const of = [hexGrid, mirrored, scale, currentHex, showCode, countMode, counted, ticked, ticked.size];
    context.setTransform(1, 0, 0, 1, 0, 0);
    this.layer.draw(context, zooming ? null : of, place, (target, area) => {
      // These are board cells; taking off the first column and row gives pattern cells.
      const { x0, y0, x1, y1 } = cellsIn(area);
      const cells = {
        x0: x0 - guide.firstColumn,
        y0: y0 - guide.firstRow,
        x1: x1 - guide.firstColumn,
        y1: y1 - guide.firstRow,
      };
      // The cut to the pattern is needed because hexGrid is indexed without a check further on.
      const labels = cellLabels(
        guide,
        overlap(cells, { x0: 0, y0: 0, x1: guide.cols, y1: guide.rows }),
        written,
      );
      this.sprites.prepare('', side, new Set(labels.map(({ key }) => key)), (sheet, key) =>
        paintLabel(sheet, key, side, ratio),
      );
      for (const { x, y, key } of labels)
        this.sprites.draw(target, key, left(guide.firstColumn + x), top(guide.firstRow + y));
    });
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
  }
}

/** What is written on these beads: a bead's number while it is counted, else its code. */
function cellLabels(guide: BeadingGuide, area: Area, written: Written): CellLabel[] {
  const labels: CellLabel[] = [];
  const numbered = new Set<number>();
  const inks = new Map(guide.list.map(({ hex }) => [hex, inkOn(hex)]));
  // A tick says enough: anything beneath it could be read no more.
  const isTicked = (x: number, y: number) => guide.mark.set.has(y * guide.cols + x);
  // Numbers go first, so that the loop for codes can pass over the beads they took.
  if (guide.countMode && guide.scale >= NUMBERS_FROM) {
    countBeads(guide, area, (x, y, number) => {
      // Noted even under a tick, though no label is made there.
      numbered.add(y * guide.cols + x);
      if (!isTicked(x, y))
        labels.push({ x, y, key: `number|${inks.get(guide.hexGrid[y][x] ?? '')}|${number}` });
    });
  }
  if (!guide.showCode || guide.scale < CODES_FROM) return labels;
  for (let y = area.y0; y < area.y1; y++) {
    for (let x = area.x0; x < area.x1; x++) {
      const colour = guide.colorMap.get(guide.hexGrid[y][x] ?? '');
      if (!colour || isTicked(x, y) || numbered.has(y * guide.cols + x)) continue;
      const dimmed = guide.currentHex !== null && colour.hex !== guide.currentHex;
      // At a scale of 16 with one colour lit, the other beads stay blank, as their codes need 20.
      if (dimmed && !written.dimmed) continue;
      labels.push({ x, y, key: `code|${dimmed ? DIMMED_INK : inks.get(colour.hex)}|${colour.name}` });
    }
  }
  return labels;
}

function paintLabel(context: CanvasRenderingContext2D, key: string, side: number, ratio: number): void {
  const [kind, colour, text] = key.split('|');
  // Limits apply to layout pixels, the drawing to device pixels. A side of 60 at ratio 3 is a cell
  // of 20: a code would be 7.2, is raised to 8 and drawn at 24.
  const cell = side / ratio;
  const font =
    kind === 'code'
      ? { weight: 600, size: clamp(0.36 * cell, 8, 16) }
      : { weight: 700, size: clamp(0.5 * cell, 9, 20) };
  context.font = `${font.weight} ${font.size * ratio}px sans-serif`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillStyle = colour;
  // The last argument squeezes long text into 80% of the bead's cell.
  context.fillText(text, side / 2, side * 0.53, side * 0.8);
}
