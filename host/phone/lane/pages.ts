import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { buildLaneScripts, buildScript, laneFiles } from '../../../m0/build.ts';
import { temporaryFolder } from '../../data-folder.ts';
import { sendFile } from '../../send-file.ts';

const PAGE = 'm0/lane-host.html';
const BRIDGE = 'm0/bridge.js';

let scripts: string | undefined;
let built: Promise<string> | undefined;

async function build(): Promise<string> {
  scripts ??= temporaryFolder();
  const folder = scripts;
  await buildLaneScripts(folder);
  await buildScript(folder, BRIDGE, 'host/phone/lane/bridge.ts');
  return folder;
}

/** Pages may use several threads only in a window of their own, which these two ask for. */
const ISOLATED = {
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Embedder-Policy': 'require-corp',
};

/** A file of the phone's own reading, as installed phones have it; scripts are built anew when the page is opened. */
export async function lanePage(name: string): Promise<Response> {
  const copied = (await laneFiles()).get(name);
  if (name === PAGE) {
    built = build();
    await built;
    // The phone's native side comes before the page's own scripts.
    const page = (await readFile(copied as string, 'utf8')).replace(
      '<script',
      '<script src="bridge.js"></script>\n    <script',
    );
    return new Response(page, { headers: { 'Content-Type': 'text/html', ...ISOLATED } });
  }
  built ??= build();
  const response = await sendFile(copied ?? join(await built, name));
  for (const [header, value] of Object.entries(ISOLATED)) response.headers.set(header, value);
  return response;
}
