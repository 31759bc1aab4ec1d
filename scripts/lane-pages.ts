import { copyFile, cp, mkdir, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** The scripts of the phone's own reading, by where the shell and the pages look for them. */
const SCRIPTS = {
  'lane/lane-driver': 'lane/lane-driver.ts',
  'lane/palettes': 'lane/page/palettes.ts',
  'lane/pipeline': 'lane/phone/engine.ts',
  'm0/ort-shim': 'm0/ort-shim.ts',
  'm0/lane-host': 'm0/lane-host.ts',
};

/** Phones load these models; the others are the server's. */
const isPhoneModel = (file: string) =>
  /^(gridnet_v[35]|boundary_v5|gridcrop_v1|cellcnn_chipdigit_v4|lines_tiny6|ppocrv6_.*)\.(onnx|txt)$/.test(
    file,
  );

/** Builds all that reads charts on a phone: pages and scripts, and with `models` its models and their runtime. */
export async function buildLanePages(folder: string, { models }: { models: boolean }): Promise<void> {
  for (const [name, entry] of Object.entries(SCRIPTS)) {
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
          // The engine is a module whose text the driver runs; the others are the pages' scripts.
          formats: [name === 'lane/pipeline' ? 'cjs' : 'iife'],
          name: 'lane',
          fileName: () => `${name}.js`,
        },
      },
    });
  }
  await copyFile(join(ROOT, 'm0/lane-host.html'), join(folder, 'm0/lane-host.html'));
  if (!models) return;
  await mkdir(join(folder, 'lane/models'), { recursive: true });
  for (const file of (await readdir(join(ROOT, 'lane/models'))).filter(isPhoneModel)) {
    await copyFile(join(ROOT, 'lane/models', file), join(folder, 'lane/models', file));
  }
  const runtime = dirname(fileURLToPath(import.meta.resolve('onnxruntime-web')));
  for (const file of ['ort.wasm.min.js', 'ort-wasm-simd-threaded.mjs', 'ort-wasm-simd-threaded.wasm']) {
    await cp(join(runtime, file), join(folder, 'lane/ort', file));
  }
}
