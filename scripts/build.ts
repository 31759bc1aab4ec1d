import { build } from 'vite';
import { buildLane } from '../m0/build.ts';

/** Each page is built by itself: a classic script can't share chunks with another page's. */
const PAGES = ['index.html', 'cast.html', 'receiver.html'];

for (const [position, page] of PAGES.entries()) {
  await build({ build: { emptyOutDir: position === 0, rolldownOptions: { input: page } } });
}
await buildLane('dist');
