/*
 * Files are decoded from memory and checked for their size, scale and pixels, or for the error
 * that refuses them. PNGs are mostly put together by `png`, which lets a test spoil one part and
 * leave the rest valid; JPEGs derive from one small embedded file. That file is shared, so tests
 * copy it before they write to it. The last test leaves files aside and calls the two resamplers
 * directly.
 */
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { nodeHost, uploadHost } from '../node/host.ts';
import { decodeImage } from './decode.ts';
import { downscaleRGB, downscaleRGBArea } from './resample.ts';

/**
 * Shared by nearly all tests here; the one about turned photographs also needs a context with the
 * other host.
 */
const ctx = testContext({}, nodeHost);
const read = (file: Uint8Array) => decodeImage(ctx, file);

// Both hold the picture below, row y under filter y % 6; the second with 16 bits a channel and half clear.
const RGB8 =
  'iVBORw0KGgoAAAANSUhEUgAAAAwAAAAKCAIAAAAPTiitAAABQklEQVR42l3QMUuCQRzH8d/j+TxpPv/nCu6I8yFSnsEipVCCpKSCQOiWIOgVRAQ1NBRUcNAauAVHY0tGQ7QI0hKOBkFvICiioeZoEjNpdP1s3y8ACLBJ+IsI1zG7BX2EvRrOL9Fq4LuN/At2HShXgkkkJbiElAglsgFyEgWJkkRZYikGxR3FY4ozxbuK/yreU3wAGYqRTwHRqEcioLEhSqdoPEEZnyKiukdTAeXjUJED1kGSgXchXYQ9ZIE+Rh2UGKIuIhfGKHM6bc4q5mLT3O6Y9on5qpmRK1Npmv1Hc/NuPgHbSNtmwbaW7fOG/di2vWObqdlq3R7c2+sn+/ZqJxzc/fQXCCQFuIAUCAWyAjmBgkBJoCz+67SjdExppnRcaVdpT+kBZDCHPuV9miEqejQ3TPMpWkjQg08rPq0SVT1a+wPGRE5QoDwDJAAAAABJRU5ErkJggg==';
const RGBA16 =
  'iVBORw0KGgoAAAANSUhEUgAAAAwAAAAKEAYAAADQvGO5AAABmElEQVR42o3SzStEURzG8cM1xtt4qSMNeesukJloJkUIpZS7Uco/YJJiYUGhpmyVnZKlDbKQzZRsZHmU8g8okgVrWYnxvXceZWmm0+dOzTNzzu88xsSNM4uZMYse9mIdjmEbzuEg5jDATVzFPdzHI7zBAr6jwxQ+4AqWmXjSxXhoNsZ4rNBq2SB/V5vsZtWzevQ5LbNyRE6wyo1JRj9UJsulJ7/ktyzK/+Y8U5HJ+ZlkR51JRLtK8G7CSrTRThOmBePYirXYjlXYhWHOV+5EuT7lUlgR7sSPdlIa0adG5GlEXzpuTCMqakTh6zfnK5dVzlfOj3LxvMtzB0ncwX7cxXE8xAU8x2V0uI1v0SXnXSMe4zhe4hre4hk+4yty9gNX4KEVLzGNYSsm8R7n8QWXsIhb2BX9wYGbwRNcxys8xTt8wkfsLLXown2ENdXxrEZkNSKrEVmNyGpEVi2yapHViKxaZP+2KFAbArUhUBuC6JJKxmSl/G+OFuVzG2pRSq0YUCsyasUQ1uCwWjSqFl3r+1NyWrkZ5WbxB1EtjbK6H0DjAAAAAElFTkSuQmCC';
const picture = Uint8Array.from({ length: 360 }, (_, i) => {
  const x = Math.floor(i / 3) % 12;
  const y = Math.floor(i / 36);
  // Blue outgrows a byte and wraps: at x = 11, y = 9 it is 363 + 405 = 768, stored as 0. Such
  // jumps between neighbours make a wrongly undone row filter show.
  return [x * 20 + ((x * y) % 7), y * 25, x * x * 3 + y * y * 5][i % 3];
});

/**
 * Whatever is left out gets a default that makes a valid black picture of 2 × 1 pixels, so each
 * test names just what it is about.
 */
interface PngParts {
  w?: number;
  h?: number;
  /**
   * The five bytes behind the size: bits per channel, colour type, compression, filter method and
   * interlacing.
   */
  header?: number[];
  /**
   * Rows before compression, each with a filter byte in front: 7 bytes for two RGB pixels.
   */
  data?: Uint8Array;
  tail?: Uint8Array;
}

/** A PNG put together from parts; CRCs are left empty. */
function png({
  w = 2,
  h = 1,
  header = [8, 2, 0, 0, 0],
  data = new Uint8Array(h * (w * 3 + 1)),
  tail,
}: PngParts) {
  const chunk = (type: string, body: Uint8Array) => {
    // Twelve bytes go around the body: its length, the type and, behind it, the CRC, which stays
    // zero. The length counts the body alone.
    const bytes = Buffer.alloc(12 + body.length);
    bytes.writeUInt32BE(body.length);
    bytes.write(type, 4, 'latin1');
    bytes.set(body, 8);
    return bytes;
  };
  const size = Buffer.alloc(8);
  size.writeUInt32BE(w);
  size.writeUInt32BE(h, 4);
  // Four of the eight signature bytes are genuine, so the tests that decode such a file need a
  // decoder that doesn't insist on the others.
  return Buffer.concat([
    Buffer.from('\x89PNG????', 'latin1'),
    chunk('IHDR', Buffer.concat([size, Buffer.from(header)])),
    chunk('IDAT', deflateSync(data)),
    chunk('IEND', new Uint8Array()),
    tail ?? new Uint8Array(),
  ]);
}

test.each([
  ['8 bits', RGB8],
  ['16 bits and alpha', RGBA16],
])('a PNG of %s decodes to its exact pixels', async (_, file) => {
  const image = await read(Buffer.from(file, 'base64'));
  expect(image).toMatchObject({ w: 12, h: 10, scale: 1 });
  expect(Buffer.compare(image.rgb, picture)).toBe(0);
});

test('bytes behind the end of a PNG are ignored', async () => {
  // Without its signature this is a run of chunks with a size of its own. A decoder that read on
  // past the first end would come upon 9 × 9.
  const second = png({ w: 9, h: 9 }).subarray(8);
  expect(await read(png({ tail: Buffer.from([1]) }))).toMatchObject({ w: 2, h: 1 });
  expect(await read(png({ tail: second }))).toMatchObject({ w: 2, h: 1 });
});

// The giant would need 10.8 GB of pixels but carries 9 bytes, so its stated size has to be what
// refuses it. The endless one states 2 × 1, which takes 7 bytes, yet inflates to 50 million. Half
// a PNG still has its whole header and fails later, in its pixels.
test.each<[string, Uint8Array, string]>([
  ['a GIF', Buffer.from('GIF89a'), 'not png'],
  ['nothing', new Uint8Array(), 'not png'],
  ['a grey PNG', png({ header: [8, 0, 0, 0, 0] }), 'unsupported png'],
  ['an interlaced PNG', png({ header: [8, 2, 0, 0, 1] }), 'unsupported png'],
  ['a PNG without width', png({ w: 0 }), 'unsupported png'],
  ['a giant PNG', png({ w: 60000, h: 60000, data: new Uint8Array(9) }), 'unsupported png'],
  ['a PNG that inflates without end', png({ data: new Uint8Array(5e7) }), 'larger than'],
  ['half a PNG', Buffer.from(RGB8, 'base64').subarray(0, 200), 'unexpected end'],
])('%s is refused with a clear error', async (_, file, message) => {
  await expect(read(file)).rejects.toThrow(message);
});

// 16 × 8 pixels of one colour.
const JPEG = Buffer.from(
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAMCAgMCAgMDAwMEAwMEBQgFBQQEBQoHBwYIDAoMDAsKCwsNDhIQDQ4RDgsLEBYQERMUFRUVDA8XGBYUGBIUFRT/2wBDAQMEBAUEBQkFBQkUDQsNFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBT/wAARCAAIABADAREAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAAAAf/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/8QAFgEBAQEAAAAAAAAAAAAAAAAAAAMI/8QAFBEBAAAAAAAAAAAAAAAAAAAAAP/aAAwDAQACEQMRAD8AkiTZYD//2Q==',
  'base64',
);

test('a JPEG is decoded; a giant one and a cut one are refused, and the next one works', async () => {
  const giant = Buffer.from(JPEG);
  // In latin1 each character is one byte; as UTF-8 the marker would become four bytes and not be
  // found.
  const frame = giant.indexOf('\xff\xc0', 0, 'latin1');
  // Height and width, two bytes each, lie five bytes behind the start of the frame's marker. Both
  // become 65535.
  giant.fill(0xff, frame + 5, frame + 9);
  await expect(read(giant)).rejects.toThrow('memory limit');
  await expect(read(JPEG.subarray(0, JPEG.length - 4))).rejects.toThrow(/premature end/i);

  const image = await read(JPEG);
  expect(image).toMatchObject({ w: 16, h: 8, scale: 1 });
  // JPEG loses a little, so each channel of the first pixel may be off by up to 2.
  for (const [i, channel] of [200, 40, 90].entries()) {
    expect(Math.abs(image.rgb[i] - channel)).toBeLessThan(3);
  }
});

test('spare bytes, as many cameras leave them, don’t spoil a JPEG', async () => {
  // Nine bytes go between the picture's data and the two that end the file.
  const withSpareBytes = Buffer.concat([JPEG.subarray(0, -2), Buffer.alloc(9, 1), JPEG.subarray(-2)]);
  expect((await read(withSpareBytes)).rgb).toEqual((await read(JPEG)).rgb);
});

test('a photograph that the phone held upright is turned for its user only', async () => {
  const turned = 'ffe1002245786966 00004d4d002a00000008 0001 0112000300000001 00060000 00000000'.replaceAll(
    ' ',
    '',
  );
  // The note on how the phone was held belongs right behind the file's first two bytes. The same
  // photo then comes out as 16 × 8 or 8 × 16, depending on the host alone.
  const photo = Buffer.concat([JPEG.subarray(0, 2), Buffer.from(turned, 'hex'), JPEG.subarray(2)]);
  expect(await read(photo)).toMatchObject({ w: 16, h: 8 });
  expect(await decodeImage(testContext({}, uploadHost), photo)).toMatchObject({ w: 8, h: 16 });
});

test('broken JPEGs don’t wear the decoder out', async () => {
  const broken = Buffer.from(JPEG);
  const table = broken.indexOf('\xff\xc4', 0, 'latin1');
  // This spoils the counts of the shortest codes: 255 codes of one bit can't exist.
  broken.fill(0xff, table + 5, table + 9);
  // A decoder that they share would hang before the hundredth.
  for (let i = 0; i < 100; i++) await expect(read(broken)).rejects.toThrow('Huffman');
  expect(await read(JPEG)).toMatchObject({ w: 16, h: 8 });
});

// The longer side is held to 3000 and the other shrinks with it, fractions dropped: 2000 × 3000 /
// 3001 = 1999.3 gives 1999. A side of 5 would shrink to 0.375 and is kept at 1.
test.each([
  [3000, 2000, 3000, 2000, 1],
  [3001, 2000, 3000, 1999, 3000 / 3001],
  [4033, 3025, 3000, 2250, 3000 / 4033],
  [40000, 5, 3000, 1, 3000 / 40000],
])('%i × %i becomes %i × %i', async (w, h, w2, h2, scale) => {
  expect(await read(png({ w, h }))).toMatchObject({ w: w2, h: h2, scale });
});

test('strong shrinking averages, light shrinking interpolates, both drop fractions', () => {
  const image = {
    w: 4,
    h: 2,
    rgb: Uint8Array.from([0, 3, 100, 103, 1, 3, 101, 102].flatMap((v) => [v, v, v])),
  };
  const reds = ({ rgb }: { rgb: Uint8Array }) => [...rgb].filter((_, i) => i % 3 === 0);
  // Each result is the mean of 2 × 2 pixels: (0 + 3 + 1 + 3) / 4 = 1.75 gives 1, and 101.5 gives
  // 101.
  expect(reds(downscaleRGBArea(image, 2))).toEqual([1, 101]);
  // Four columns are spread over eight here. The fourth value lies a quarter of the way from 3 to
  // 100, at 27.25, and comes out as 27.
  expect(reds(downscaleRGB(image, 8)).slice(0, 8)).toEqual([0, 0, 2, 27, 75, 100, 102, 102]);
  // A sum that falls a hair short of 255 comes out as 254: models were trained on such pixels.
  const white = { w: 100, h: 1, rgb: new Uint8Array(300).fill(255) };
  expect(new Set(downscaleRGBArea(white, 43).rgb)).toEqual(new Set([254, 255]));
});
