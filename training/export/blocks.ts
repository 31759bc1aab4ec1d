/*
 * Draws a legend, scans it as one image and cuts crops from the block found at each true entry.
 * One crop per entry, picked at random, becomes a record labelled from the truth.
 */
import { LETTERS } from '../../lane/colour/codes.ts';
import { blockCrops } from '../../lane/legend/block-crops.ts';
import type { LegendKind } from '../charts/look.ts';
import { sentLegend } from '../charts/swatches.ts';
import { type CellLabel, cellRecord } from './cell-record.ts';
import { blockAt, scanImage } from './legend-blocks.ts';
import { stream } from './stream.ts';

/** All layouts that print codes on their blocks, and lists, whose squares carry none. */
const LAYOUTS: LegendKind[] = ['blocks', 'blocks', 'bars', 'wide', 'capsules', 'chips', 'badges', 'list'];

await stream((random, faces) => {
  const layout = random.pick(LAYOUTS);
  const { picture, truth } = sentLegend(random, faces, layout);
  const [scan, scale] = scanImage(random, picture);
  return truth.legend.flatMap(({ box, code }) => {
    const block = blockAt(random, scan, box, scale);
    // An entry whose block isn't found, or gives no crops, is left out without stopping the
    // others.
    const crops = block ? blockCrops(scan, block, block.cc) : [];
    if (!crops.length) return [];
    const number = Number(code.slice(1));
    // Squares of a list are taught as 'empty'; elsewhere A5 becomes letter A's index and number 5,
    // with twoDigits set only if the legend pads.
    const label: CellLabel =
      layout === 'list'
        ? { kind: 'empty' }
        : { kind: 'code', letter: LETTERS.indexOf(code[0]), number, twoDigits: truth.padded || number > 9 };
    return [cellRecord(random.pick(crops), label)];
  });
});
