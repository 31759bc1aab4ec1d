import { once } from 'node:events';
import { setImmediate } from 'node:timers/promises';
import { type Face, heldOutFaces, trainingFaces } from '../charts/fonts.ts';
import { Random } from '../charts/random.ts';

/**
 * Writes records to standard output, each after its length, for as long as a trainer reads them. The command line names
 * the seed, and "held-out" for records to measure with. `draw` makes a few at a time.
 */
export async function stream(
  draw: (random: Random, faces: readonly Face[]) => Uint8Array[] | Promise<Uint8Array[]>,
): Promise<void> {
  const [, , seed = '1', use] = process.argv;
  const random = new Random(Number(seed));
  const faces = use === 'held-out' ? heldOutFaces() : trainingFaces();
  // A trainer that ends closes the pipe.
  process.stdout.on('error', () => process.exit());
  while (true) {
    const parts = (await draw(random, faces)).flatMap((record) => [lengthOf(record), record]);
    if (!process.stdout.write(Buffer.concat(parts))) await once(process.stdout, 'drain');
    // Canvases are only let go between turns of the event loop, and writing to a pipe takes none.
    await setImmediate();
  }
}

const lengthOf = ({ length }: Uint8Array): Uint8Array => new Uint8Array(Uint32Array.of(length).buffer);
