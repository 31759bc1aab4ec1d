import { crc32, deflateSync } from 'node:zlib';
import type { GridData } from './grid.ts';

const WANTED_PX = 720;

/** The pattern in plain squares, as a PNG: beads that are too small to be told apart. */
export function squarePicture({ w, h, pixelGrid }: GridData): Buffer {
  const side = Math.max(2, Math.floor(WANTED_PX / Math.max(w, h)));
  const lines = pixelGrid.flatMap((row) => Array<Buffer>(side).fill(pixelLine(row, side * 3)));
  const header = Buffer.alloc(13);
  header.writeUInt32BE(w * side, 0);
  header.writeUInt32BE(h * side, 4);
  header.set([8, 2], 8); // eight bits each for red, green and blue
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(lines))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** One line of pixels, white where no bead lies, after the byte that says that no filter is used. */
function pixelLine(row: string[], cellBytes: number): Buffer {
  const line = Buffer.alloc(1 + row.length * cellBytes, 255);
  line[0] = 0;
  for (const [x, hex] of row.entries()) {
    if (hex) line.fill(hex.slice(1), 1 + x * cellBytes, 1 + (x + 1) * cellBytes, 'hex');
  }
  return line;
}

function chunk(type: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type), content]);
  const ends = Buffer.alloc(8);
  ends.writeUInt32BE(content.length, 0);
  ends.writeUInt32BE(crc32(named), 4);
  return Buffer.concat([ends.subarray(0, 4), named, ends.subarray(4)]);
}
