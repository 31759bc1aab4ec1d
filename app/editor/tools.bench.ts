import { measureInApp } from '../../scripts/with-app.ts';

export async function bench(): Promise<void> {
  const { begin, move, slowestMove, end, undo } = await measureInApp<typeof import('./tools.measure.ts')>(
    '/app/editor/tools.measure.ts',
  );
  console.log(
    `  240 × 240 cells: a stroke begins in ${begin.toFixed(1)} ms and ends in ${end.toFixed(1)} ms`,
  );
  console.log(`  painted as the finger moves   ${move.toFixed(1)} ms, at most ${slowestMove.toFixed(1)} ms`);
  console.log(`  undo                          ${undo.toFixed(1)} ms`);
}
