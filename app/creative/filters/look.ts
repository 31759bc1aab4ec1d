import type { Rgb } from '../../../lane/colour/lab.ts';
import { hexToRgb, rgbToHex } from '../../../lane/colour/lab.ts';
import { takeCanvas } from '../../canvas/show.ts';
import { editor, type FilterPicture, type FlatKind, FOUR_COLOURS, type Look } from '../../canvas/state.ts';
import { assign } from '../../shell/assign.ts';
import { assignPaints } from '../paints.ts';
import { type ClusterSettings, NO_SLOT, pixelsThere } from './cluster.ts';
import { inWorker } from './in-worker.ts';

/** How the looks are drawn, as the draw page's sliders set it. */
export const lookSettings = {
  line: { sigma: 1.4, tau: 0.98, eps: 0.01 },
  bw: { contrast: 1, bright: 0 },
  /** The most colours of the fill picture. */
  fillColours: 16,
};

export const isFlat = (look: Look): look is FlatKind => look === 'fourcolor' || look === 'fill';

/** The parts that are divided anew by chance; else a photo's fill picture is always the same. */
let isFillRandom = false;

let latest = 0;

/**
 * Draws the loaded photo in the look that is chosen. What was asked for earlier never replaces it. True once it is on
 * the canvas; screens that show the photo or its colours hear `lookChanged`.
 */
export async function showLook(): Promise<boolean> {
  const { filterPicture: picture, look } = editor;
  const turn = ++latest;
  const isOvertaken = () => turn !== latest || picture !== editor.filterPicture;
  if (picture) {
    if (isFlat(look) && !editor.flats[look].slots) {
      const { slots, centres } = await inWorker('clusterColours', picture, clusterSettings(look, picture));
      if (isOvertaken()) return false;
      assign(editor.flats[look], { slots, selected: null });
      if (look === 'fill') editor.flats.fill.colours = assignPaints(centres).map(({ hex }) => hex);
    }
    const pixels = await pixelsOf(picture, look);
    if (isOvertaken()) return false;
    putOnCanvas(picture, pixels, look);
  }
  document.dispatchEvent(new Event('lookChanged'));
  return picture !== null;
}

/** Every part gets a paint of its own, so one plain colour must not fall into many that look the same. */
const LEAST_DISTANCE = 10;

function clusterSettings(look: FlatKind, picture: FilterPicture): ClusterSettings {
  if (look === 'fourcolor') return { colours: 4, rounds: 20, leastDistance: 0, seed: null };
  const { width, height } = picture;
  const seed = Math.imul(width, 73856093) ^ Math.imul(height, 19349663) ^ 0x5bd1e995;
  const colours = Math.min(lookSettings.fillColours, Math.max(2, pixelsThere(picture).length));
  return { colours, rounds: 15, leastDistance: LEAST_DISTANCE, seed: isFillRandom ? null : seed };
}

function pixelsOf(picture: FilterPicture, look: Look) {
  if (look === 'line') return inWorker('drawLines', picture, lookSettings.line);
  if (look === 'bw') return inWorker('drawGreys', picture, lookSettings.bw);
  return look === 'original' ? picture.data : flatPixels(look, editor.flats[look].selected);
}

function putOnCanvas(picture: FilterPicture, pixels: Uint8ClampedArray<ArrayBuffer>, look: Look): void {
  const context = takeCanvas(look === 'fourcolor' ? 'fourcolor' : 'perler', picture);
  context.putImageData(new ImageData(pixels, picture.width, picture.height), 0, 0);
}

const OTHERS: Rgb = [128, 128, 128];
/** What shows where the photo is transparent: four colours stand on paper, the fill picture on nothing. */
const GROUNDS = { fourcolor: [244, 244, 244, 255], fill: [0, 0, 0, 0] };

function flatPixels(look: FlatKind, selected: number | null): Uint8ClampedArray<ArrayBuffer> {
  const { slots, colours } = editor.flats[look];
  // A whole pixel at a time, from a table in the computer's own order of bytes.
  const table = new Uint8Array(4 * (NO_SLOT + 1));
  colours.forEach((hex, slot) => {
    table.set([...(selected === null || selected === slot ? hexToRgb(hex) : OTHERS), 255], slot * 4);
  });
  table.set(GROUNDS[look], NO_SLOT * 4);
  const wholes = new Uint32Array(table.buffer);
  const pixels = new Uint32Array(slots?.length ?? 0);
  for (let pixel = 0; pixel < pixels.length; pixel++) pixels[pixel] = wholes[(slots as Uint8Array)[pixel]];
  return new Uint8ClampedArray(pixels.buffer);
}

/** Does something with the canvas while it shows the whole picture, whichever colour is being painted. */
export function withWholePicture(action: () => void): void {
  const { filterPicture: picture, look } = editor;
  const isPartial = picture && isFlat(look) && editor.flats[look].selected !== null;
  if (isPartial) putOnCanvas(picture, flatPixels(look, null), look);
  action();
  if (isPartial) putOnCanvas(picture, flatPixels(look, editor.flats[look].selected), look);
}

/** Draws the photo in another look. Four colours are found anew, in their first colours. */
export async function switchLook(look: Look): Promise<boolean> {
  editor.look = look;
  if (look === 'fourcolor' && editor.filterPicture) resetFourColours();
  editor.flats.fourcolor.selected = null;
  return showLook();
}

/** Divides the photo into other parts, which are painted in these colours; the fill picture's follow from its parts. */
export function divideAnew(look: FlatKind, colours?: string[]): Promise<boolean> {
  if (look === 'fill') isFillRandom = true;
  assign(editor.flats[look], { slots: null, selected: null, ...(colours && { colours }) });
  return showLook();
}

export function setFillColours(count: number): Promise<boolean> {
  if (count === lookSettings.fillColours) return Promise.resolve(false);
  lookSettings.fillColours = count;
  isFillRandom = false;
  editor.flats.fill.slots = null;
  return showLook();
}

/** Shows one colour alone, or with null the whole picture. */
export function selectColour(look: FlatKind, slot: number | null): Promise<boolean> {
  editor.flats[look].selected = slot;
  return showLook();
}

export function setFourColours(colours: readonly string[]): Promise<boolean> {
  assign(editor.flats.fourcolor, { colours: [...colours], selected: null });
  return showLook();
}

export function replaceColour(look: FlatKind, slot: number, hex: string): Promise<boolean> {
  const { colours } = editor.flats[look];
  editor.flats[look].colours = colours.map((colour, at) => (at === slot ? hex : colour));
  return showLook();
}

/** Exchanges the parts of the second and third colour: by default what is blue and what is red. */
export function swapMiddleColours(): Promise<boolean> {
  const four = editor.flats.fourcolor;
  four.slots = four.slots?.map((slot) => (slot === 1 || slot === 2 ? 3 - slot : slot)) ?? null;
  return showLook();
}

function resetFourColours(): void {
  editor.flats.fourcolor = { slots: null, colours: [...FOUR_COLOURS], selected: null };
}

/** Loads another photo, or none, and forgets what was made of the last one. */
export function setFilterPicture(picture: FilterPicture | null): void {
  editor.filterPicture = picture;
  resetFourColours();
  editor.flats.fill = { slots: null, colours: [], selected: null };
  isFillRandom = false;
}

/** The colours of a saved flat picture give its parts back; null when they don't stand for all of it. */
export function slotsFromColours(
  { data }: Pick<FilterPicture, 'data'>,
  photo: FilterPicture,
  colours: readonly string[],
): Uint8Array | null {
  const slotOf = new Map(colours.map((hex, slot) => [hex.toUpperCase(), slot]));
  const slots = new Uint8Array(data.length / 4).fill(NO_SLOT);
  for (const pixel of pixelsThere(photo)) {
    const slot = slotOf.get(rgbToHex(data[pixel * 4], data[pixel * 4 + 1], data[pixel * 4 + 2]));
    if (slot === undefined) return null;
    slots[pixel] = slot;
  }
  return slots;
}
