import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';

/** `npm run bench` measures everything, `npm run bench -- NAME` only `NAME.bench.ts`, which may take more words. */
const [, , wanted, ...more] = process.argv;

const files = ['app', 'host', 'lane', 'training']
  .flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, String(file))))
  .filter((file) => file.endsWith('.bench.ts'))
  .sort();
for (const file of files) {
  const name = basename(file, '.bench.ts');
  if (wanted && wanted !== name) continue;
  console.log(`\n${name}`);
  const { bench } = (await import(`../${file}`)) as { bench(...more: string[]): Promise<void> };
  await bench(...more);
}
