/*
 * Checks how an engine opens its models, against a pretend host that knows only a list of existing
 * paths. Every test builds its own engine with `engineWith`, then looks at the places filled in
 * the result, at the attempts to open and close, or at `ppStat`, which tells how the text models
 * fared.
 */
import { expect, test } from 'vitest';
import { getSessions, getSessionsLite } from './model-sessions.ts';
import type { ModelSession } from './sessions.ts';
import { testContext } from './testing.ts';

const MANDATORY = [
  'gridnet_v5.onnx',
  'gridnet_v3.onnx',
  'boundary_v5.onnx',
  'cellcnn_v32smf_full.onnx',
  'cellcnn_lgfull2.onnx',
].map((name) => `models/${name}`);

/** An engine whose files are `paths`, each of 1000 bytes unless said otherwise; a session knows its path. */
function engineWith(paths: string[], env: Record<string, string> = {}, sizes: Record<string, number> = {}) {
  const opened: string[] = [];
  const closed: string[] = [];
  const exists = (path: string) => paths.includes(path);
  const ctx = testContext(env, {
    openModel: async (path) => {
      // Noted before the check, so that failed attempts count too.
      opened.push(path);
      if (!exists(path)) throw new Error(`no file ${path}`);
      return { path, release: async () => void closed.push(path) } as unknown as ModelSession;
    },
    files: {
      folder: 'models',
      // The usual 1000 bytes pass the size check for text models, which wants more than 100.
      size: async (path) => (exists(path) ? (sizes[path] ?? 1000) : null),
      readText: async () => 'a\nb\n',
    },
  });
  return { ctx, opened, closed };
}

test('a missing optional model leaves its place empty, a missing strip model the legend’s', async () => {
  const { ctx } = engineWith([...MANDATORY, 'models/mine.onnx'], { CELL_MODEL2: 'mine.onnx' });
  // The second call comes before the first load has ended and gets the same promise, hence the
  // same object.
  const [sessions, sameSessions] = await Promise.all([getSessions(ctx), getSessions(ctx)]);
  expect(sameSessions).toBe(sessions);
  expect(sessions.stripLegend).toBe(sessions.cellLegend);
  expect(sessions.cell2).toMatchObject({ path: 'models/mine.onnx' });
  expect(sessions).toMatchObject({ cellHi: null, ppDet: null, ppRecNo: null });
  expect(ctx.models.ppStat).toBe('off');
  expect(await getSessions(ctx)).toBe(sessions);
});

test('a switched-off role stays empty though its file exists', async () => {
  // `models/off` exists so that taking the setting `off` for a file name would fill the place and
  // fail the test.
  const files = [...MANDATORY, 'models/cellcnn_ft9h.onnx', 'models/off', 'models/cellcnn_qtyft_r3.onnx'];
  const { ctx } = engineWith(files, { COLCALIB: '0', APPSTYLE_QTY_MODEL: 'off' });
  expect(await getSessions(ctx)).toMatchObject({ cell2X: null, appQtyApp: null });
});

test('without a mandatory model nothing stays open, and the next call tries again', async () => {
  const { ctx, opened, closed } = engineWith(MANDATORY.filter((path) => !path.includes('gridnet_v3')));
  await expect(getSessions(ctx)).rejects.toThrow('gridnet_v3');
  await expect(getSessions(ctx)).rejects.toThrow('gridnet_v3');
  // Two tries of five attempts each. In each try the four models that did open are closed again,
  // and the optional ones are never reached.
  expect(opened).toHaveLength(10);
  expect(closed).toHaveLength(8);
});

const DET = 'ppocrv4_det_infer.onnx';
const REC = 'ppocrv4_rec_infer.onnx';
const DICT = 'ppocrv4_dict.txt';

test('text models come from the first folder that holds a whole file, else from the host', async () => {
  const files = [`models/${DET}`, `mine/${DET}`, `mine/${DICT}`, 'fetched/rec'];
  const env = { LEGQTY_PP: '1', PP_MODEL_DIR: 'mine' };
  // Exactly 100 bytes is still too small, so the search passes over this file and goes on to
  // `mine`.
  const { ctx } = engineWith([...MANDATORY, ...files], env, { [`models/${DET}`]: 100 });
  ctx.host.globals.__PP_MODEL_FETCH = async (name: string) => (name === REC ? 'fetched/rec' : '');
  // No folder holds the `REC` file, so the hook is asked for it. The dictionary's closing line
  // break leaves an empty last entry.
  const text = {
    ppDet: { path: `mine/${DET}` },
    ppRec: { path: 'fetched/rec' },
    ppDict: ['a', 'b', ''],
    ppRecPath: 'fetched/rec',
  };
  expect(await getSessions(ctx)).toMatchObject(text);
  expect(ctx.models.ppStat).toBe('ok');
  expect(await getSessionsLite(ctx)).toMatchObject(text);
});

// The `DET` file is looked for first, hence `missing:det`; of the 80 letters `ppStat` keeps 60.
test.each<[string, () => Promise<string>, string]>([
  ['names a file that does not exist', async () => 'nowhere', 'missing:det'],
  ['fails', () => Promise.reject(new Error('x'.repeat(80))), `loadfail:${'x'.repeat(60)}`],
])('the engine loads without text models when the host’s hook %s', async (_, hook, status) => {
  // Without a switch that wants text models, the hook would never be asked and `ppStat` would stay
  // `off`.
  const { ctx } = engineWith(MANDATORY, { THIN_LANE: '1' });
  ctx.host.globals.__PP_MODEL_FETCH = hook;
  expect(await getSessions(ctx)).toMatchObject({ ppDet: null, ppRec: null, ppDict: null });
  expect(ctx.models.ppStat).toBe(status);
});
