import { expect, test } from 'vitest';
import { cornersOf, solveHomography } from '../../shell/homography.ts';
import { loadPicture, readableCanvas } from '../../shell/picture.ts';
import { thumbnailOf, useChart } from './thumbnails.ts';

test('a bead of a chart photographed on its side is shown upright', async () => {
  const chart = readableCanvas(40, 40);
  chart.fillRect(0, 0, 40, 40);
  // The upper half of the first cell, which lies at the photo's lower left.
  chart.fillStyle = '#FFFFFF';
  chart.fillRect(0, 20, 10, 20);
  const corners = cornersOf({ left: 0, top: 0, right: 40, bottom: 40 });
  const places = solveHomography(cornersOf({ left: 0, top: 0, right: 2, bottom: 2 }), [
    corners[3],
    ...corners.slice(0, 3),
  ]);
  useChart({ img: chart.canvas, firstX: 0, firstY: 0, cell: 20, places: places ?? [] }, () => {});
  const bead = { id: 0, x: 0, y: 0, hex: null, key: 'A1', unread: false };
  const shown = readableCanvas(2, 2);
  shown.drawImage((await loadPicture(thumbnailOf(bead))) as HTMLImageElement, 0, 0, 2, 2);
  const [upperLeft, upperRight, lowerLeft, lowerRight] = [0, 4, 8, 12].map(
    (at) => shown.getImageData(0, 0, 2, 2).data[at] > 127,
  );
  expect([upperLeft, upperRight, lowerLeft, lowerRight]).toEqual([true, true, false, false]);
});
