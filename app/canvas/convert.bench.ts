/*
 * Runs the photo conversion measurement inside the app and prints its median time, the longest
 * hold-up of the page, and how a plain palette search compares in time and result.
 */
import { measureInApp } from '../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { cells, median, longestWait, plainSearch, differing } = await measureInApp<
    typeof import('./convert.measure.ts')
  >('/app/canvas/convert.measure.ts');
  console.log(`  photo to pattern   ${median.toFixed(0)} ms for ${cells} cells`);
  console.log(`  page held at most  ${longestWait.toFixed(0)} ms`);
  console.log(
    `  plain search       ${plainSearch.toFixed(0)} ms, ${(plainSearch / median).toFixed(1)} times as long`,
  );
  console.log(`  beads that differ  ${differing}`);
}
