/**
 * Plays the phone's native shell in a browser. The local server puts this script into the page before the app's own;
 * built pages know nothing of it. `?phone=NAME` in the page's address picks the phone; `?phone=none` is a plain browser.
 */
import type { NativeBridges, NativeCallback } from '../../app/shell/native.ts';
import { pickFromAlbum } from './album-picker.ts';
import { readChart, readChartHere, readLegend, stopReading } from './chart-reader.ts';
import { scanCode } from './code-scanner.ts';

const phone = new URLSearchParams(location.search).get('phone') ?? 'mine';

type Call = [operation: string, ...parameters: unknown[]];

/** The shell answers these calls at once, so the request may not be asynchronous. */
function callNow(...call: Call): string {
  const [operation, ...parameters] = call;
  const request = new XMLHttpRequest();
  // The last argument makes the request synchronous: the next line blocks the page until the
  // server has replied.
  request.open('POST', `/api/phone/${phone}/${operation}`, false);
  try {
    request.send(JSON.stringify(parameters));
  } catch (error) {
    // Only a save from a hidden page is put off. A read can't be: its caller needs the real reply
    // now, so the error goes on to it.
    if (!document.hidden || !operation.startsWith('save')) throw error;
    // The new call goes to the end of the stored list, so a drawing and then its metadata are
    // later saved in that order.
    localStorage.setItem(LATE_CALLS, JSON.stringify([...lateCalls(), call]));
    return '{"ok":true}';
  }
  return request.responseText;
}

/** A phone also saves while its page is being left. A browser lets no request wait then, so the next page makes it. */
const LATE_CALLS = `late-calls-${phone}`;
/**
 * The branch of callNow that puts a call off reads this function and the key above it, so both
 * have to stand before the first call below.
 */
const lateCalls = (): Call[] => JSON.parse(localStorage.getItem(LATE_CALLS) ?? '[]');
// The calls are made in the order they were put off, and before the bridges reach the window, so
// the app's first reads come after them. The list is removed after the loop: a call that throws
// leaves it stored.
for (const call of lateCalls()) callNow(...call);
localStorage.removeItem(LATE_CALLS);

const ask = (...call: Call) => JSON.parse(callNow(...call));

/** Whether this phone reads charts itself. */
const readsHere = (): boolean => ask('getReader').reader === 'phone';

/**
 * The callback is a name, looked up on the window only when the timer fires. The bridge call has
 * thus returned before its callback runs, and a callback that is gone by then is skipped without
 * an error. The value is handed over as it is; who needs text must serialise it first.
 */
function answer(callback: NativeCallback, value: unknown): void {
  setTimeout(() => (window[callback] as ((value: unknown) => void) | undefined)?.(value), 30);
}

/** The same for calls that take their time. */
async function callLater(callback: NativeCallback, ...[operation, ...parameters]: Call): Promise<void> {
  const body = JSON.stringify(parameters);
  const reply = await fetch(`/api/phone/${phone}/${operation}`, { method: 'POST', body });
  const { uri, error, ...rest } = await reply.json();
  // The server's own error text is replaced by one fixed message, and a relative address is made
  // absolute. Either key is there only if the reply had it, and unlike most answers here this one
  // goes out as JSON text.
  const told = {
    ...rest,
    ...(error && { message: '网络连接失败' }),
    ...(uri && { uri: new URL(uri, location.href).href }),
  };
  answer(callback, JSON.stringify(told));
}

const bridges: NativeBridges = {
  FileBridge: {
    listDrawings: () => callNow('listDrawings'),
    saveDrawing: (name, dataUrl) => callNow('saveDrawing', name, dataUrl),
    saveThumb: (name, dataUrl) => callNow('saveThumb', name, dataUrl),
    saveMeta: (name, text) => callNow('saveMeta', name, text),
    loadMeta: (name) => callNow('loadMeta', name),
    deleteMeta: (name) => callNow('deleteMeta', name),
    loadDrawing: (path) => callNow('loadDrawing', path),
    deleteDrawing: (path) => callNow('deleteDrawing', path),
    exportToGallery: (path, name) => callNow('exportToGallery', path, name),
  },
  AppVersionBridge: { getVersionInfo: () => callNow('getVersionInfo') },
  OtaBridge: {
    check: (callback) => answer(callback, ask('checkUpdate')),
    downloadAndInstall: (callback) => {
      // Progress comes after 0, 500, 1000, 1500 and 2000 ms, as 25 × 20 = 500. The end at 2100 ms
      // must stay later than the last step; each answer adds the same 30 ms.
      for (const pct of [0, 25, 50, 75, 100])
        setTimeout(() => answer(callback, { type: 'progress', pct }), pct * 20);
      setTimeout(() => answer(callback, { type: 'done' }), 2100);
    },
  },
  AlbumBridge: {
    hasPermission: () => ask('hasPermission').granted,
    requestPermission: (callback) => answer(callback, ask('hasPermission').granted),
    cacheImage: (uri, callback) => answer(callback, ask('cacheImage', uri).uri ?? null),
  },
  RecognizePick: { pickImage: (callback) => void pickFromAlbum(phone).then((uri) => answer(callback, uri)) },
  RecognizeBridge: {
    isReady: () => true,
    isOnDeviceReady: () => readsHere(),
    uploadAndRecognizeOnDevice: (uri, progress, result) => {
      // A page that was left has taken its callbacks away.
      const tell = (event: object) => (window[result] ? answer(progress, event) : stopReading());
      // Who reads is asked anew for each chart, so a changed setting counts from the next one.
      // Both readers answer failures as values, which is why no rejection is handled below.
      const reading = readsHere() ? readChartHere(phone, uri, tell) : readChart(uri, tell);
      void reading.then((answered) => answer(result, answered));
    },
    // Progress is dropped, as this call has no callback for it. Like the reading above, it ends
    // the one that goes on.
    uploadAndRecognizeAdj: (uri, lattice, result) =>
      void readChart(uri, () => {}, lattice).then((answered) => answer(result, answered)),
    // A legend is read beside a chart: this request doesn't end the reading that goes on.
    uploadAndRecognizeLegend: (uri, lattice, box, _keepForTraining, result) =>
      void readLegend(uri, lattice, box).then((answered) => answer(result, answered)),
    getClipboardText: (reply) => void callLater(reply, 'getClipboardText'),
    httpGetText: (url, reply) => void callLater(reply, 'httpGetText', url),
    downloadImage: (url, reply) => void callLater(reply, 'downloadImage', url),
    uploadFeedback: (uri, record, _credential, reply) => answer(reply, ask('uploadFeedback', uri, record)),
  },
  VezivBridge: {
    // A failure reaches the callback as text too: a 404 becomes "ERROR 404", and a request that
    // can't be made gives "ERROR" and its reason. The catch stands before the last step so that
    // the callback hears of both.
    get: (url, callback) =>
      void fetch(url)
        .then((reply) => (reply.ok ? reply.text() : `ERROR ${reply.status}`))
        .catch((error) => `ERROR ${error}`)
        .then((text) => answer(callback, text)),
    openUrl: (url) => void window.open(url, '_blank'),
  },
  ActivatorBridge: {
    // Only null means that the scan was given up. An empty text is still a scan, hence the strict
    // comparison.
    reconnectScan: () =>
      void scanCode(phone).then((text) =>
        text === null ? answer('__onScanCancel', 'cancelled') : answer('__onReconnectScan', text),
      ),
  },
  CastBridge: {
    setFullscreen: (on) => {
      document.documentElement.dataset.systemBars = on ? 'hidden' : 'shown';
    },
    startCasting: () => ask('startCasting').address ?? '',
    updateFrame: (pngDataUrl) => void callNow('updateFrame', pngDataUrl),
    stopCasting: () => void callNow('stopCasting'),
  },
};

if (phone !== 'none') {
  Object.assign(window, bridges);
  document.documentElement.classList.add('plat-android');
  document.documentElement.style.setProperty('--android-top', '28px');
}
