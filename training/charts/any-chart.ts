import { FLAT } from './camera.ts';
import type { Face } from './fonts.ts';
import { chooseLook, type Look } from './look.ts';
import { onMonitor } from './monitor.ts';
import { drawPage } from './page.ts';
import type { Random } from './random.ts';
import { onScreen } from './screenshot.ts';
import { onTable } from './table.ts';
import type { Chart } from './truth.ts';
import { passAround, photographed } from './wear.ts';

/** The engine works on pictures up to this size. */
const LONG_EDGE = 3000;

/** Whatever a user may send: any look, any way it went, as large as the engine's own pictures. */
export function drawAnyChart(random: Random, faces: readonly Face[], wish: Partial<Look> = {}): Chart {
  const page = drawPage(random, chooseLook(random, faces, wish));
  const surroundings = random.weighted({ none: 70, app: 20, table: 7, monitor: 3 });
  if (surroundings === 'app') return passAround(random, onScreen(random, faces, page), 1);
  // The engine has set such photographs upright before it looks for lines.
  const upright = { turn: random.normal(0.001), tilt: 0, towards: 0, share: random.between(0.5, 0.92) };
  if (surroundings === 'table') return onTable(random, page, { ...upright, bend: FLAT });
  const isSmall = Math.max(page.picture.w, page.picture.h) < 1300;
  if (surroundings === 'monitor' && isSmall) return onMonitor(random, faces, page, true);

  const fitting = LONG_EDGE / Math.max(page.picture.w, page.picture.h);
  // A cell needs eight pixels to be found at all.
  const smallest = Math.min(1, 8 / page.truth.lattice.pitchX);
  const scale = random.chance(0.25) ? 1 : Math.max(smallest, random.size(0.5, 1.35));
  const sent = passAround(random, page, Math.min(fitting, scale));
  return random.chance(0.15) ? photographed(random, sent) : sent;
}
