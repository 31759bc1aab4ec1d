import { expect, vi } from 'vitest';
import { cdp } from 'vitest/browser';

// Test files take turns in one browser; none shall find what another left there.
localStorage.clear();

/** For tests: the whole page in a frame as large as a phone, on a phone of its own. */
export async function openApp(phone: string): Promise<Window & typeof globalThis> {
  const frame = document.createElement('iframe');
  frame.src = `/index.html?phone=${phone}`;
  Object.assign(frame.style, { width: '390px', height: '844px', border: '0' });
  document.body.replaceChildren(frame);
  await new Promise((resolve) => frame.addEventListener('load', resolve));
  frame.contentDocument?.getElementById('zqSpSkip')?.click();
  return frame.contentWindow as Window & typeof globalThis;
}

/** Short ways to what tests need of the app's page. */
export function inPage(app: Window & typeof globalThis) {
  const find = <T extends HTMLElement>(selector: string) => app.document.querySelector(selector) as T;
  return {
    find,
    press: (selector: string): void => find(selector).click(),
    /** One of the app's own modules, as its page has it. */
    load: <Module>(path: string): Promise<Module> => app.eval(`import('${path}')`),
    /** Makes a photo of plain squares the pattern in the editor. */
    async openPhoto(rows: string[]): Promise<void> {
      chooseFile(find('#fileInput'), await drawnPicture(rows, 64));
      await eventually(() => expect(find('#loadingOverlay').className).not.toContain('active'));
    },
  };
}

/** Waits until `check` no longer throws: at once on an idle computer, much later on a busy one. */
export const eventually = <Result>(check: () => Result) => vi.waitFor(check, 20_000);

const COLOURS = { r: '#FF0000', y: '#FFDD00', b: '#0000FF', k: '#000000', w: '#FFFFFF' };

/** A picture file of plain squares, one character each, drawn `scale` pixels wide. */
export async function drawnPicture(
  rows: string[],
  scale: number,
  colours: Record<string, string> = COLOURS,
): Promise<File> {
  const canvas = new OffscreenCanvas(rows[0].length * scale, rows.length * scale);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  rows.forEach((row, y) => {
    [...row].forEach((square, x) => {
      context.fillStyle = colours[square] ?? 'transparent';
      context.fillRect(x * scale, y * scale, scale, scale);
    });
  });
  return new File([await canvas.convertToBlob()], 'picture.png', { type: 'image/png' });
}

export function chooseFile(input: HTMLInputElement, file: File): void {
  const chosen = new DataTransfer();
  chosen.items.add(file);
  input.files = chosen.files;
  input.dispatchEvent(new Event('change'));
}

type Point = [x: number, y: number];

/** One finger on the app's screen, from point to point. */
export const drag = (...points: Point[]): Promise<void> => touch(...points.map((point) => [point]));

/** Fingers on the app's screen, from places to places. */
export async function touch(...moves: Point[][]): Promise<void> {
  const send = fingers();
  for (const [step, places] of moves.entries()) await send(step === 0 ? 'touchStart' : 'touchMove', places);
  await send('touchEnd', []);
}

/** One finger that taps twice on a point of the app's screen. */
export async function doubleTap(point: Point): Promise<void> {
  const send = fingers();
  for (const places of [[point], [], [point], []])
    await send(places.length ? 'touchStart' : 'touchEnd', places);
}

/** One finger that rests on a point of the app's screen until something has happened. */
export async function hold(point: Point, until: () => Promise<unknown>): Promise<void> {
  const send = fingers();
  await send('touchStart', [point]);
  await until();
  await send('touchEnd', []);
}

function fingers(): (type: string, places: Point[]) => Promise<unknown> {
  // The test runner shows its page smaller than it is, and touches count on the screen.
  const shown = (window.frameElement as HTMLElement).getBoundingClientRect();
  const scale = shown.width / window.innerWidth;
  // However busy the computer is, the fingers are quick.
  let timestamp = Date.now() / 1000;
  return (type, places) => {
    timestamp += 0.016;
    const touchPoints = places.map(([x, y], id) => ({
      x: shown.left + x * scale,
      y: shown.top + y * scale,
      id,
    }));
    return cdp().send('Input.dispatchTouchEvent', { type, touchPoints, timestamp } as never);
  };
}
