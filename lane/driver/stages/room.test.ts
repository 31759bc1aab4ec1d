/*
 * Checks on which sides withRoom widens a picture, and that lattice and photograph stay aligned
 * when it does.
 */
import { expect, test } from 'vitest';
import type { RunPicture } from '../state.ts';
import { withRoom } from './room.ts';

/** A part of a photograph of 400 × 300 pixels, whose colours tell their place. */
function partOf(left: number, top: number, w: number, h: number): RunPicture {
  const photo = new Uint8Array(3 * 400 * 300);
  for (let i = 0; i < 400 * 300; i++) photo.set([(i % 400) / 2, Math.floor(i / 400) / 2, 0], 3 * i);
  const taken = {
    rgb: photo,
    w: 400,
    h: 300,
    // The shift places the picture's corner in the photograph, so that positions outside the frame
    // can still lie on it.
    at: (x: number, y: number): [number, number] => [x + left, y + top],
  };
  return { rgb: new Uint8Array(3 * w * h), w, h, scale: 1, taken, file: new Uint8Array() };
}

const LOC = { originX: 5, originY: 45, pitchX: 20, pitchY: 20, cols: 9, rows: 7 };

// Room is 4 × 20 = 80 pixels a side. The lattice ends at 185 of 200 both ways, but its top margin
// of 45 exceeds a pitch. In the second case, left falls at -10 and bottom at 310 of 300, so only
// the right side grows.
test.each([
  ['is shown where the photograph goes on', partOf(100, 50, 200, 200), [80, 0, 360, 280]],
  ['has no place where it ends', partOf(0, 100, 200, 200), [0, 0, 280, 200]],
])('room around a lattice at its frame %s', (_, picture, [left, top, w, h]) => {
  const wider = withRoom(picture, LOC);
  expect(wider && [wider.loc.originX, wider.loc.originY]).toEqual([LOC.originX + left, LOC.originY + top]);
  expect([wider?.picture.w, wider?.picture.h]).toEqual([w, h]);
  // The same point of the photograph still lies under the lattice's first cell.
  const { originX, originY } = LOC;
  expect(wider?.picture.taken?.at(originX + left, originY + top)).toEqual(
    picture.taken?.at(originX, originY),
  );
});

test('a lattice with paper around it keeps its picture', () => {
  // Margins of 40, 45, 40 and 55 pixels all exceed the pitch of 20.
  expect(withRoom(partOf(100, 50, 260, 240), { ...LOC, originX: 40 })).toBeNull();
});
