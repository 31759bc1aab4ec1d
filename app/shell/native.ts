import * as v from 'valibot';
import { parseRecord } from './storage.ts';

/**
 * What the phone's native shell offers the page. In a plain browser, and in older shells, any of it may be missing:
 * every caller has a road without. A callback's name goes along as text; the shell calls it later.
 */
export interface NativeBridges {
  /** Drawings as files. Every operation answers at once, as JSON text with `ok` and, on failure, `error`. */
  FileBridge?: {
    listDrawings(): string;
    saveDrawing(name: string, pngDataUrl: string): string;
    saveThumb(name: string, jpegDataUrl: string): string;
    saveMeta(name: string, text: string): string;
    loadMeta(name: string): string;
    deleteMeta(name: string): string;
    loadDrawing(path: string): string;
    deleteDrawing(path: string): string;
    exportToGallery(path: string, name: string): string;
  };
  AlbumBridge?: {
    hasPermission(): boolean;
    requestPermission(callback: NativeCallback): void;
    cacheImage(uri: string, callback: NativeCallback): void;
  };
  RecognizePick?: { pickImage(callback: NativeCallback): void };
  AppVersionBridge?: { getVersionInfo(): string };
  OtaBridge?: {
    check?(callback: NativeCallback): void;
    downloadAndInstall(callback: NativeCallback): void;
  };
  /** Reads remote texts that a page opened from local files may not ask for itself. */
  VezivBridge?: {
    get?(url: string, callback: NativeCallback): void;
    openUrl?(url: string): void;
  };
  CastBridge?: {
    setFullscreen?(on: boolean): void;
    startCasting?(): string;
    updateFrame?(pngDataUrl: string): void;
    stopCasting?(): void;
  };
  ActivatorBridge?: { reconnectScan(): void };
  /** Reads charts, on the phone or in the cloud. Addresses are file addresses; geometry is in pixels of that picture. */
  RecognizeBridge?: {
    /** Whether the cloud can be asked. */
    isReady?(): boolean;
    isOnDeviceReady?(): boolean;
    uploadAndRecognizeOnDevice?(uri: string, progress: NativeCallback, result: NativeCallback): void;
    uploadAndRecognize?(uri: string, result: NativeCallback): void;
    /** Reads every cell of a lattice that a person has fitted. */
    uploadAndRecognizeAdj?(uri: string, lattice: string, result: NativeCallback): void;
    /** Reads only the legend that a person has framed. */
    uploadAndRecognizeLegend?(
      uri: string,
      lattice: string,
      box: string,
      keepForTraining: boolean,
      result: NativeCallback,
    ): void;
    getClipboardText?(reply: NativeCallback): void;
    httpGetText?(url: string, reply: NativeCallback): void;
    /** Answers the file address at which the page can read the picture. */
    downloadImage?(url: string, reply: NativeCallback): void;
    uploadFeedback?(uri: string, record: string, credential: string, reply: NativeCallback): void;
    markRecognitionTiming?(key: string): void;
  };
}

/** Everything that the native shell calls by name. */
export interface NativeCallbacks {
  /** The back key: true when the page has handled it. */
  __appHandleBack(): boolean;
  __onOtaCheck(reply: unknown): void;
  __onOtaDownload(event: unknown): void;
  __onReconnectScan(text: string): void;
  __onScanCancel(message: string): void;
  /** The app that hosts the receiver page has found a phone that casts. */
  __onCastDiscovered(url: string): void;
  /** The shell may put its own picker here, so callers look it up at each call. */
  openAlbumPicker(callback: (uri: string | null) => void): void;
  /** Where one request awaits its answer. */
  [request: `${RequestName}_${number}`]: (answer: unknown) => void;
}

type RequestName =
  | '__apPerm'
  | '__apSysPick'
  | '__apCache'
  | '__bnNativeCb'
  | '__onRecognizeProgress'
  | '__onRecognizeResult'
  | '__fbOnGridcrop'
  | '__fbOnCellfix'
  | '__fbOnReadFail'
  | '__onMaCloudResult'
  | '__onLegendResult'
  | '__xhsOnClip'
  | '__xhsOnPage'
  | '__xhsOnDl'
  | '__xhsThumb';

export type NativeCallback = keyof NativeCallbacks;

declare global {
  interface Window extends NativeBridges, Partial<NativeCallbacks> {}
}

/** Makes a function callable by the native shell. This file alone writes on `window`. */
export function answerNative<Name extends keyof NativeCallbacks>(
  name: Name,
  answer: NativeCallbacks[Name],
): void {
  Object.assign(window, { [name]: answer });
}

let requests = 0;

/** A callback of one request's own: a late answer never reaches the next request. `forget` it when nobody waits any more. */
export function callbackFor(name: RequestName, answer: (answer: unknown) => void) {
  const callback = `${name}_${++requests}` as const;
  answerNative(callback, answer);
  return { callback, forget: () => void delete window[callback] };
}

async function oneAnswer(name: RequestName, send: (callback: NativeCallback) => void): Promise<unknown> {
  let forget = () => {};
  try {
    return await new Promise((resolve) => {
      const own = callbackFor(name, resolve);
      forget = own.forget;
      send(own.callback);
    });
  } finally {
    forget();
  }
}

/** Asks the shell for one answer. Rejects when nothing could be sent. */
export const askShell = async <Schema extends v.GenericSchema>(
  name: RequestName,
  schema: Schema,
  send: (callback: NativeCallback) => void,
): Promise<v.InferOutput<Schema> | null> => readAnswer(schema, await oneAnswer(name, send));

/** The same for a plain text: an address, or a file's content. Null when there is none. */
export async function askShellForText(
  name: RequestName,
  send: (callback: NativeCallback) => void,
): Promise<string | null> {
  const text = await oneAnswer(name, send);
  return typeof text === 'string' ? text : null;
}

/** Answers of the shell come as JSON text or as a record; null when they haven't the schema's form. */
export function readAnswer<Schema extends v.GenericSchema>(
  schema: Schema,
  answer: unknown,
): v.InferOutput<Schema> | null {
  if (typeof answer === 'string') return parseRecord(answer, schema);
  const result = v.safeParse(schema, answer);
  return result.success ? result.output : null;
}
