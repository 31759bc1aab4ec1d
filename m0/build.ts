import { copyFile, mkdir, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const RUNTIME = dirname(fileURLToPath(import.meta.resolve('onnxruntime-web')));

/** The scripts of the phone's own reading, by where the shell and the pages look for them. */
const SCRIPTS = {
  'lane/lane-driver.js': 'lane/lane-driver.ts',
  'lane/palettes.js': 'lane/page/palettes.ts',
  'lane/pipeline.js': 'lane/phone/engine.ts',
  'm0/ort-shim.js': 'm0/ort-shim.ts',
  'm0/lane-host.js': 'm0/lane-host.ts',
};
/** The engine is a module whose text the driver runs; the others are the pages' own scripts. */
const MODULE = 'lane/pipeline.js';

/** Phones load these models; the others are the server's. */
const MODELS =
  /^(gridnet_v[35]|boundary_v5|gridcrop_v1|cellcnn_chipdigit_v4|cellcnn_v32smf_full|legend_line_v1|lines_tiny6|ppocrv6_.*)\.(onnx|txt)$/;

export async function buildScript(folder: string, name: string, entry: string): Promise<void> {
  await build({
    root: ROOT,
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      outDir: folder,
      emptyOutDir: false,
      lib: {
        entry: join(ROOT, entry),
        formats: [name === MODULE ? 'cjs' : 'iife'],
        name: 'lane',
        fileName: () => name,
      },
    },
  });
}

export async function buildLaneScripts(folder: string): Promise<void> {
  for (const [name, entry] of Object.entries(SCRIPTS)) await buildScript(folder, name, entry);
}

/** Everything else that the pages load, by the same names: the hidden page, the models, and the runtime for the web. */
export async function laneFiles(): Promise<Map<string, string>> {
  const models = (await readdir(join(ROOT, 'lane/models'))).filter((file) => MODELS.test(file));
  const runtime = ['ort.wasm.min.js', 'ort-wasm-simd-threaded.mjs', 'ort-wasm-simd-threaded.wasm'];
  return new Map([
    ['m0/lane-host.html', join(ROOT, 'm0/lane-host.html')],
    ...models.map((file): [string, string] => [`lane/models/${file}`, join(ROOT, 'lane/models', file)]),
    ...runtime.map((file): [string, string] => [`lane/ort/${file}`, join(RUNTIME, file)]),
  ]);
}

/** Builds all that reads charts on a phone into the folder of the app's pages. */
export async function buildLane(folder: string): Promise<void> {
  await buildLaneScripts(folder);
  for (const [name, source] of await laneFiles()) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await copyFile(source, join(folder, name));
  }
}
