import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';

/** `npm run bench` measures everything, `npm run bench -- NAME` only `NAME.bench.ts`. */
const wanted = process.argv[2];

const files = ['app', 'host', 'lane', 'training']
  .flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, String(file))))
  .filter((file) => file.endsWith('.bench.ts'))
  .sort();
for (const file of files) {
  const name = basename(file, '.bench.ts');
  if (wanted && wanted !== name) continue;
  console.log(`\n${name}`);
  const { bench } = (await import(`../${file}`)) as { bench(): Promise<void> };
  await bench();
}
