import { fetchBytes, laneFolder, routeAssets } from './page/assets.ts';
import { createLoader, type RuntimePage } from './page/load.ts';
import { createLaneLog } from './page/log.ts';
import { installTextHandlers, type LanePage } from './page/page.ts';
import { createLane } from './page/run.ts';

/** Reads charts inside a phone's page, on behalf of its native shell. */
function startLane(page: Window & typeof globalThis & LanePage & RuntimePage): void {
  if (page.TsLanePrepare) return;
  const folder = laneFolder(page);
  routeAssets(page);
  installTextHandlers(page);
  const log = createLaneLog();
  page.TsLanePrepare = createLane(page, { log, fetchBytes, ...createLoader(page, folder, log) });
}

startLane(window);
