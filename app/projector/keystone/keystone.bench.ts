import { measureInApp } from '../../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { first, warp, frame, slowest } = await measureInApp<typeof import('./keystone.measure.ts')>(
    '/app/projector/keystone/keystone.measure.ts',
  );
  console.log(`  warp of 1200 × 1200  ${warp.toFixed(0)} ms, the first ${first.toFixed(0)} ms`);
  console.log(`  pinching             ${frame.toFixed(1)} ms a frame, the slowest ${slowest.toFixed(1)} ms`);
}
