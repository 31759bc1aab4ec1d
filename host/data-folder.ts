import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Where drawings and the cloud's database lie: DATA_DIR, or the folder data/; tests leave nothing behind. */
export function dataFolder(): string {
  if (process.env.DATA_DIR) return process.env.DATA_DIR;
  return process.env.VITEST ? temporaryFolder() : 'data';
}

/** A folder that goes with this process. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'beads-'));
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
