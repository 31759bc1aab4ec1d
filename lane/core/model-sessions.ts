import type { EngineContext } from './context.ts';
import type { ModelFiles } from './host.ts';
import type { ModelSession, ModelSessions } from './sessions.ts';

export type TextModels = Pick<ModelSessions, 'ppDet' | 'ppRec' | 'ppDict' | 'ppRecPath'>;

const NO_TEXT_MODELS: TextModels = { ppDet: null, ppRec: null, ppDict: null, ppRecPath: null };
/** Smaller files are left-overs of a failed download. */
const TEXT_FILE_MIN = 100;

function filesOf({ host }: EngineContext): ModelFiles {
  if (!host.files) throw new Error('this host has no model files');
  return host.files;
}

/** Calls that overlap share one load. Where it brings nothing, the next call tries again. */
function loadOnce<Loaded>(
  { models: { loads } }: EngineContext,
  role: string,
  load: () => Promise<Loaded>,
): Promise<Loaded> {
  const known = loads.get(role) as Promise<Loaded> | undefined;
  if (known) return known;
  const started = load();
  loads.set(role, started);
  const forget = () => loads.delete(role);
  started.then((loaded) => loaded ?? forget(), forget);
  return started;
}

/** Every model of the engine. Rejects when one is missing that no chart can be read without. */
export const getSessions = (ctx: EngineContext): Promise<ModelSessions> =>
  loadOnce(ctx, 'all', () => loadAll(ctx));

/** Only the models that read text, or null when one of their files can't be found. */
export const getSessionsLite = (ctx: EngineContext): Promise<TextModels | null> =>
  loadOnce(ctx, 'text', async () => {
    const files = await findTextFiles(ctx);
    return typeof files === 'string' ? null : openTextModels(ctx, files);
  });

/** Whoever has opened the models that read text, as phones have, hands them to all that ask for those. */
export function giveTextModels({ models: { loads } }: EngineContext, given: TextModels): void {
  loads.set('text', Promise.resolve(given));
}

/** A model that few charts need, opened at first use. */
export const openExtraModel = (ctx: EngineContext, role: string, file: string): Promise<ModelSession> =>
  loadOnce(ctx, role, async () => {
    const files = filesOf(ctx);
    const path = `${files.folder}/${file}`;
    // The runtime takes far longer to find that out, and is asked for every chart.
    if ((await files.size(path)) === null) throw new Error(`no model ${path}`);
    return ctx.host.openModel(path);
  });

/** A model of the host's own choice, anywhere on its disk; null when it can't be opened. */
export const openModelFile = (ctx: EngineContext, path: string): Promise<ModelSession | null> =>
  loadOnce(ctx, path, () => ctx.host.openModel(path)).catch(() => null);

/** Opens models side by side. When one fails, the others are closed again: with each new try they would pile up. */
async function openTogether({ host }: EngineContext, paths: string[]): Promise<ModelSession[]> {
  const tries = await Promise.allSettled(paths.map((path) => host.openModel(path)));
  const failed = tries.find((attempt) => attempt.status === 'rejected');
  const models = tries.flatMap((attempt) => (attempt.status === 'fulfilled' ? attempt.value : []));
  if (!failed) return models;
  await Promise.all(models.map((model) => model.release?.()));
  throw failed.reason;
}

async function loadAll(ctx: EngineContext): Promise<ModelSessions> {
  const { setting, host } = ctx;
  const { folder } = filesOf(ctx);
  const mandatory = [
    setting('GRID_MODEL'),
    'gridnet_v3.onnx',
    setting('BOUND_MODEL'),
    setting('CELL_MODEL'),
    setting('LEGEND_MODEL'),
  ].map((name) => `${folder}/${name}`);
  const [grid, gridOld, bound, cell, cellLegend] = await openTogether(ctx, mandatory);
  const optional = async (name: string | null, on = true): Promise<ModelSession | null> =>
    on && name ? host.openModel(`${folder}/${name}`).catch(() => null) : null;
  // The rest one by one: together they would need the memory of all of them at its peak.
  const chipDigitText = await optional(setting('CHIP_DIGIT_TEXT_MODEL'));
  return {
    grid,
    gridOld,
    bound,
    cell,
    cellLegend,
    stripLegend: (await optional(setting('STRIP_MODEL'))) ?? cellLegend,
    cellLegendNew: await optional(setting('LEGEND_NEW_MODEL')),
    legendLine: await optional(setting('LEGEND_LINE_MODEL')),
    cell2: await optional(setting('CELL_MODEL2')),
    cell2X: await optional(setting('CELL_MODEL2X'), setting('COLCALIB')),
    cellFont: await optional(setting('CELL_FONT_MODEL'), setting('FONT_ROUTE')),
    cellHi: await optional(setting('CELL_MODEL_HI'), setting('REREAD64')),
    cellHiStrip: await optional(setting('STRIP64_MODEL'), setting('LEG_STRIP64')),
    appQty: await optional(setting('APP_QTY_MODEL')),
    appQtyApp: await optional(setting('APPSTYLE_QTY_MODEL')),
    appQtyP: await optional(setting('QTY_P_MODEL')),
    chipDigit: (await optional(setting('CHIP_DIGIT_MODEL'))) ?? chipDigitText,
    chipDigit221: await optional(setting('CHIP_DIGIT221_MODEL')),
    chipDigitText,
    cellQty64: await optional(setting('CHIP_QTY64_MODEL'), setting('CHIP_QTY64')),
    gridcrop: await optional('gridcrop_v1.onnx'),
    bcdet: await optional(setting('BCDET_MODEL'), setting('BEAD_GRID')),
    ...(await loadTextModels(ctx)),
    ppRecNo: null,
    linesGeo: await optional(setting('PPDGEO_MODEL')),
  };
}

/** Trouble with the text models never stops the engine; it shows in `ppStat` only. */
async function loadTextModels(ctx: EngineContext): Promise<TextModels> {
  const { setting, models } = ctx;
  models.ppStat = 'off';
  if (!setting('LEGQTY_PP') && !setting('CELL_PP_REREAD') && !setting('THIN_LANE')) return NO_TEXT_MODELS;
  try {
    const files = await findTextFiles(ctx);
    if (typeof files === 'string') {
      models.ppStat = `missing:${files}`;
      return NO_TEXT_MODELS;
    }
    const opened = await openTextModels(ctx, files);
    models.ppStat = 'ok';
    return opened;
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    models.ppStat = `loadfail:${reason.slice(0, 60)}`;
    if (setting('HF_DBG')) ctx.host.log(`[LEGQTYPP] ${reason}`);
    return NO_TEXT_MODELS;
  }
}

interface TextFiles {
  det: string;
  rec: string;
  dict: string;
}

/** The paths of the three files, or the name of the first one that is missing. */
async function findTextFiles(ctx: EngineContext): Promise<TextFiles | keyof TextFiles> {
  const det = await findTextFile(ctx, ctx.setting('PP_DET_MODEL'));
  const rec = await findTextFile(ctx, ctx.setting('PP_REC_MODEL'));
  const dict = await findTextFile(ctx, ctx.setting('PP_DICT_NAME'));
  if (!det) return 'det';
  if (!rec) return 'rec';
  return dict ? { det, rec, dict } : 'dict';
}

async function findTextFile(ctx: EngineContext, name: string): Promise<string | null> {
  const files = filesOf(ctx);
  for (const folder of [files.folder, ctx.setting('PP_MODEL_DIR'), '/tmp/ppocr_models']) {
    const path = `${folder}/${name}`;
    if (folder && ((await files.size(path)) ?? 0) > TEXT_FILE_MIN) return path;
  }
  const fetchModel = ctx.host.globals.__PP_MODEL_FETCH as ((name: string) => Promise<string>) | undefined;
  const path = await fetchModel?.(name);
  return path && (await files.size(path)) !== null ? path : null;
}

async function openTextModels(ctx: EngineContext, { det, rec, dict }: TextFiles): Promise<TextModels> {
  const ppDict = (await filesOf(ctx).readText(dict)).split('\n');
  const [ppDet, ppRec] = await openTogether(ctx, [det, rec]);
  return { ppDet, ppRec, ppDict, ppRecPath: rec };
}
