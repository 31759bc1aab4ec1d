import { measureInApp } from '../../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { plan, depot, scroll } = await measureInApp<typeof import('./plan.measure.ts')>(
    '/app/depot/plan/plan.measure.ts',
  );
  console.log(`  plan of 200 × 200 beads, 120 colours   opens in ${plan.toFixed(0)} ms`);
  console.log(`  warehouse of 291 colours               opens in ${depot.toFixed(0)} ms`);
  console.log(`  scrolled by a screen a frame           ${scroll.toFixed(1)} ms a frame at worst`);
}
