import type { EngineContext } from './context.ts';
import type { ModelFiles } from './host.ts';
import type { ModelSession, ModelSessions } from './sessions.ts';

export type TextModels = Pick<ModelSessions, 'ppDet' | 'ppRec' | 'ppDict' | 'ppRecPath'>;

export interface ModelCache {
  all?: ModelSessions;
  text?: TextModels;
  /** Models that a stage opened when it first needed them. */
  extra: Map<string, ModelSession>;
  /** How loading the text models went: "off", "ok", "missing:…" or "loadfail:…". */
  ppStat: string;
}

const NO_TEXT_MODELS: TextModels = { ppDet: null, ppRec: null, ppDict: null, ppRecPath: null };
/** Smaller files are left-overs of a failed download. */
const TEXT_FILE_MIN = 100;

function filesOf({ host }: EngineContext): ModelFiles {
  if (!host.files) throw new Error('this host has no model files');
  return host.files;
}

/** Every model of the engine, loaded once. Rejects when one is missing that no chart can be read without. */
export async function getSessions(ctx: EngineContext): Promise<ModelSessions> {
  ctx.models.all ??= await loadAll(ctx);
  return ctx.models.all;
}

/** Only the models that read text, or null when one of their files can't be found. */
export async function getSessionsLite(ctx: EngineContext): Promise<TextModels | null> {
  if (!ctx.models.text) {
    const files = await findTextFiles(ctx);
    if (typeof files === 'string') return null;
    ctx.models.text = await openTextModels(ctx, files);
  }
  return ctx.models.text;
}

/** A model that few charts need: opened at first use, then kept. */
export async function openExtraModel(ctx: EngineContext, role: string, file: string): Promise<ModelSession> {
  let model = ctx.models.extra.get(role);
  if (!model) {
    model = await ctx.host.openModel(`${filesOf(ctx).folder}/${file}`);
    ctx.models.extra.set(role, model);
  }
  return model;
}

async function loadAll(ctx: EngineContext): Promise<ModelSessions> {
  const { setting, host } = ctx;
  const { folder } = filesOf(ctx);
  const open = (name: string) => host.openModel(`${folder}/${name}`);
  const optional = async (name: string | null, on = true): Promise<ModelSession | null> =>
    on && name ? open(name).catch(() => null) : null;

  const [grid, bound, cell, cellLegend, gridOld] = await Promise.all([
    open(setting('GRID_MODEL')),
    open(setting('BOUND_MODEL')),
    open(setting('CELL_MODEL')),
    open(setting('LEGEND_MODEL')),
    open('gridnet_v3.onnx'),
  ]);
  // The rest one by one: together they would need the memory of all of them at its peak.
  return {
    grid,
    gridOld,
    bound,
    cell,
    cellLegend,
    stripLegend: (await optional(setting('STRIP_MODEL'))) ?? cellLegend,
    cellLegendNew: await optional(setting('LEGEND_NEW_MODEL')),
    cell2: await optional(setting('CELL_MODEL2')),
    cell2X: await optional(setting('CELL_MODEL2X'), setting('COLCALIB')),
    cellFont: await optional(setting('CELL_FONT_MODEL'), setting('FONT_ROUTE')),
    cellHi: await optional(setting('CELL_MODEL_HI'), setting('REREAD64')),
    cellHiStrip: await optional(setting('STRIP64_MODEL'), setting('LEG_STRIP64')),
    appQty: await optional(setting('APP_QTY_MODEL')),
    appQtyApp: await optional(setting('APPSTYLE_QTY_MODEL')),
    appQtyP: await optional(setting('QTY_P_MODEL')),
    chipDigit: await optional(setting('CHIP_DIGIT_MODEL')),
    chipDigit221: await optional(setting('CHIP_DIGIT221_MODEL')),
    chipDigitText: await optional(setting('CHIP_DIGIT_TEXT_MODEL')),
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

async function openTextModels(ctx: EngineContext, files: TextFiles): Promise<TextModels> {
  return {
    ppDet: await ctx.host.openModel(files.det),
    ppRec: await ctx.host.openModel(files.rec),
    ppDict: (await filesOf(ctx).readText(files.dict)).split('\n'),
    ppRecPath: files.rec,
  };
}
