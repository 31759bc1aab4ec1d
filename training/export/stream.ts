import { once } from 'node:events';

/**
 * Writes records to standard output, each after its length, for as long as a trainer reads them. `start` gets the seed from the command line
 * and answers what draws the next few records.
 */
export async function stream(
  start: (seed: number) => () => Uint8Array[] | Promise<Uint8Array[]>,
): Promise<void> {
  const next = start(Number(process.argv[2] ?? 1));
  // A trainer that ends closes the pipe.
  process.stdout.on('error', () => process.exit());
  while (true) {
    const parts = (await next()).flatMap((record) => [lengthOf(record), record]);
    if (!process.stdout.write(Buffer.concat(parts))) await once(process.stdout, 'drain');
  }
}

const lengthOf = ({ length }: Uint8Array): Uint8Array => new Uint8Array(Uint32Array.of(length).buffer);
