import { FLAT } from './camera.ts';
import type { Face } from './fonts.ts';
import { chooseLook, type Look } from './look.ts';
import { mishandled } from './mishaps.ts';
import { onMonitor } from './monitor.ts';
import { drawPage } from './page.ts';
import type { Random } from './random.ts';
import { onScreen } from './screenshot.ts';
import { onTable } from './table.ts';
import type { Chart } from './truth.ts';
import { passAround, photographed, rescaled } from './wear.ts';

/** The engine works on pictures up to this size. */
const LONG_EDGE = 3000;
/** Viewers shrink what doesn't fit on a monitor. */
const DESKTOP = 1300;

/** Whatever a user may send: any look, any way it went, as large as the engine's own pictures. */
export function drawAnyChart(random: Random, faces: readonly Face[], wish: Partial<Look> = {}): Chart {
  const page = drawPage(random, chooseLook(random, faces, wish));
  const surroundings = random.weighted({ none: 42, app: 16, table: 16, monitor: 26 });
  const taken = (photo: Chart) => (random.chance(0.4) ? mishandled(random, photo) : photo);
  if (surroundings === 'app') return passAround(random, onScreen(random, faces, page), 1);
  // The engine has set such photographs upright before it looks for lines.
  const upright = { turn: random.normal(0.001), tilt: 0, towards: 0, share: random.between(0.5, 0.92) };
  if (surroundings === 'table') return taken(onTable(random, page, { ...upright, bend: FLAT }));
  const onDesktop = Math.min(1, DESKTOP / Math.max(page.picture.w, page.picture.h));
  if (surroundings === 'monitor' && onDesktop * page.truth.lattice.pitchX >= 12) {
    const shown = onDesktop < 1 ? rescaled(page, onDesktop, 'high') : page;
    return taken(onMonitor(random, faces, shown, true));
  }

  const fitting = LONG_EDGE / Math.max(page.picture.w, page.picture.h);
  // A cell needs eight pixels to be found at all.
  const smallest = Math.min(1, 8 / page.truth.lattice.pitchX);
  const scale = random.chance(0.25) ? 1 : Math.max(smallest, random.size(0.5, 1.35));
  const sent = passAround(random, page, Math.min(fitting, scale));
  return random.chance(0.15) ? taken(photographed(random, sent)) : sent;
}
