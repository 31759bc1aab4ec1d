import { measureInApp } from '../../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { opened, typicalFrame, slowestFrame, cut } = await measureInApp<
    typeof import('./colour-check.measure.ts')
  >('/app/recognition/colour-check/colour-check.measure.ts');
  console.log(`  160 × 160 cells open   ${opened.toFixed(0)} ms`);
  console.log(
    `  a frame of scrolling   ${typicalFrame.toFixed(0)} ms, at most ${slowestFrame.toFixed(0)} ms`,
  );
  console.log(`  little pictures cut    ${cut} of 12800`);
}
