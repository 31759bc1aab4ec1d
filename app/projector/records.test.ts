/*
 * Checks, without a browser, the exact addresses sent to the box, the filtering of its key
 * replies, and how stored records that are damaged are read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { keysOf, ProjectorBoxProtocol } from './protocol.ts';
import { readCalibration, readSavedBoards } from './records.ts';

let stored: Record<string, string>;
beforeEach(() => {
  stored = {};
  // Answers null for a missing key, as real storage does. Only reading is stubbed, so nothing here
  // may write.
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored[key] ?? null });
});

const box = { notifyUrl: 'http://10.0.0.9:80', frameUrl: 'http://10.0.0.9:81', token: 'c0de' };
const half = { scale: 100, aspectX: 98 };

test.each([
  ['http://10.0.0.9:80/activate?token=c0de', ProjectorBoxProtocol.activate(box)],
  ['http://10.0.0.9:80/activate', ProjectorBoxProtocol.activate({ ...box, token: '' })],
  ['http://10.0.0.9:80/ota/version', ProjectorBoxProtocol.version(box)],
  ['http://10.0.0.9:81/control?reset=1&calib=reset&token=c0de', ProjectorBoxProtocol.reset(box)],
  [
    'http://10.0.0.9:81/control?rotate=0&scale=1&mirror=0&panx=0&pany=0&brightness=7&aspectx=0.98&token=c0de',
    ProjectorBoxProtocol.pageSettings(box, half, 7),
  ],
  [
    'http://10.0.0.9:80/control?rotate=90&scale=1.00&mirror=1&token=c0de',
    ProjectorBoxProtocol.viewSettings(box, { rotate: 90, scale: 1, mirror: true }),
  ],
])('the box is asked for %s', (expected, address) => {
  expect(address).toBe(expected);
});

test('keys that no remote has are left out', () => {
  expect(keysOf({ keys: ['down', 'power', 7, 'ok'] })).toEqual(['down', 'ok']);
  expect([keysOf({}), keysOf(null), keysOf({ keys: 'ok' })]).toEqual([[], [], []]);
});

test('of a damaged calibration whatever can be read is kept', () => {
  // The stretch has a key of its own, used when the calibration record gives none that can be
  // read.
  stored.projAspectX = '90';
  expect(readCalibration()).toMatchObject({ scale: 100, aspectX: 90, panGX: 0 });
  stored.zqlt_proj_calib = JSON.stringify({
    nine: [{ dx: 1, dy: 1 }],
    scale: 80,
    panGX: 'far',
    aspectX: 120,
  });
  // Each field falls back alone: the shift that is text becomes 0, while scale 80 is kept. One
  // point instead of nine fails the length check, so the whole grid is reset.
  const { nine, ...numbers } = readCalibration();
  expect(numbers).toEqual({ scale: 80, aspectX: 120, panGX: 0, panGY: 0 });
  expect(nine).toEqual(Array(9).fill({ dx: 0, dy: 0 }));
  // Text that isn't JSON counts as no record, so the separate key's 90 applies again.
  stored.zqlt_proj_calib = 'half a rec';
  expect(readCalibration().aspectX).toBe(90);
});

test('saved boards that are no boards are left out', () => {
  stored.zqlt_saved_boards = '{}';
  expect(readSavedBoards()).toEqual([]);
  // A side must be a whole number from 1 to 200; 0, 1e9 and null drop only their own entry.
  stored.zqlt_saved_boards = '[{"cols":60,"rows":40},{"cols":0,"rows":5},null,{"cols":1e9,"rows":1}]';
  expect(readSavedBoards()).toEqual([{ cols: 60, rows: 40 }]);
});
