import { measureInApp } from '../../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { medians, longestWait } = await measureInApp<typeof import('./drawing.measure.ts')>(
    '/app/creative/filters/drawing.measure.ts',
  );
  console.log(`  photo to lines        ${medians.line.toFixed(0)} ms`);
  console.log(`  photo to fill picture ${medians.fill.toFixed(0)} ms`);
  console.log(`  page held at most     ${longestWait.toFixed(0)} ms`);
}
