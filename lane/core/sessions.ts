export interface FloatTensor {
  data: Float32Array;
  dims: readonly number[];
}

export interface OcrRead {
  text: string;
  conf: number;
}

/** A loaded model. Inputs and outputs go by the model's own tensor names. */
export interface ModelSession {
  run(inputs: Record<string, FloatTensor>): Promise<Record<string, FloatTensor>>;
  /** Gives its memory back; nothing runs on it afterwards. */
  release?(): Promise<void>;
  /** A phone's native text recogniser can be named by other native readers, and decodes by itself. */
  handle?: string;
  runCtc?(crop: FloatTensor): Promise<OcrRead>;
  runCtcBatch?(crops: FloatTensor): Promise<OcrRead[]>;
}

/** The loaded models by what they are for; null where a model is missing or switched off. */
export interface ModelSessions {
  grid: ModelSession;
  gridOld: ModelSession;
  bound: ModelSession;
  cell: ModelSession;
  cellLegend: ModelSession;
  cellLegendNew: ModelSession | null;
  /** Reads whole lines of a legend's print. */
  legendLine: ModelSession | null;
  appQty: ModelSession | null;
  appQtyApp: ModelSession | null;
  appQtyP: ModelSession | null;
  stripLegend: ModelSession;
  gridcrop: ModelSession | null;
  cell2: ModelSession | null;
  cell2X: ModelSession | null;
  cellFont: ModelSession | null;
  cellHi: ModelSession | null;
  cellHiStrip: ModelSession | null;
  chipDigit: ModelSession | null;
  chipDigit221: ModelSession | null;
  chipDigitText: ModelSession | null;
  cellQty64: ModelSession | null;
  bcdet: ModelSession | null;
  ppDet: ModelSession | null;
  ppRec: ModelSession | null;
  /** The text recogniser's characters, one a line. */
  ppDict: string[] | null;
  ppRecPath: string | null;
  /** A second text recogniser, opened by the first stage that needs one; "fail" is not tried again. */
  ppRecNo: ModelSession | 'fail' | null;
  linesGeo: ModelSession | null;
}

export interface ModelCache {
  /** What was loaded, or is being loaded, by what it is for. */
  loads: Map<string, Promise<unknown>>;
  /** How loading the text models went: "off", "ok", "missing:…" or "loadfail:…". */
  ppStat: string;
}
