/*
 * Prints the median and the slow frame time of each run that the measuring module reports from
 * inside the app.
 */
import { measureInApp } from '../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const results = await measureInApp<typeof import('./guide.measure.ts')>('/app/beading/guide.measure.ts');
  for (const { name, median, slow } of results) {
    console.log(`  ${name.padEnd(22)} ${median.toFixed(1)} ms a frame, at worst ${slow.toFixed(1)} ms`);
  }
}
