/*
 * Runs the projector measurements inside the app and prints them: the time to draw and encode a
 * frame, straight and warped, then the number, spacing and age of frames sent during a drag.
 */
import { measureInApp } from '../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { beads, drawn, encoded, warped, frames, shortestGap, oldest } = await measureInApp<
    typeof import('./projector.measure.ts')
  >('/app/projector/projector.measure.ts');
  console.log(
    `  frame of ${beads} beads  ${drawn.toFixed(1)} ms drawn, ${encoded.toFixed(1)} ms with its JPEG`,
  );
  console.log(`  the same, warped     ${warped.toFixed(1)} ms with its JPEG`);
  console.log(`  slider moved for 2 s ${frames} frames, at least ${shortestGap.toFixed(0)} ms apart`);
  console.log(`  picture when it left ${oldest.toFixed(0)} ms old at most`);
}
