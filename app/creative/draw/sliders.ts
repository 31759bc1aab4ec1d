/*
 * Ties the draw page's sliders to the shared `lookSettings`. Dragging rewrites only the label,
 * while letting go stores the value and redraws a loaded photo. The number of fill colours goes
 * its own way, through a timer, because each new count divides the photo again.
 */
import { editor } from '../../canvas/state.ts';
import { assign } from '../../shell/assign.ts';
import { byId } from '../../shell/dom.ts';
import { lookSettings, setFillColours, showLook } from '../filters/look.ts';

/**
 * The same objects that `pixelsOf` hands to the worker, so a value stored here counts from the
 * next drawing on.
 */
const { line, bw } = lookSettings;

const decimals = (digits: number) => (value: number) => value.toFixed(digits);
/**
 * Drops the zeros that `toFixed` pads with: 1.50 becomes 1.5, and 1.00 becomes 1.
 */
const short = (value: number) => String(Number(value.toFixed(2)));

/** Each with the setting that it changes, and how its value is written. */
const SLIDERS = [
  { id: 'dwLineDetail', text: '细节', settings: line, key: 'sigma', write: decimals(1) },
  { id: 'dwLineThick', text: '粗细', settings: line, key: 'tau', write: decimals(2) },
  { id: 'dwLineBg', text: '背景', settings: line, key: 'eps', write: decimals(3) },
  { id: 'dwBwContrast', text: '对比度', settings: bw, key: 'contrast', write: short },
  { id: 'dwBwBright', text: '亮度', settings: bw, key: 'bright', write: decimals(0) },
];

const FILL_WAIT_MS = 220;

export function startSliders(): void {
  for (const { id, text, settings, key, write } of SLIDERS) {
    const slider = byId(id, HTMLInputElement);
    slider.addEventListener('input', () => {
      // The label must stay the element directly before its slider in the page.
      (slider.previousElementSibling as HTMLElement).textContent = `${text} (${write(slider.valueAsNumber)})`;
    });
    slider.addEventListener('change', () => {
      assign(settings, { [key]: slider.valueAsNumber });
      if (editor.filterPicture) void showLook();
    });
  }
  startFillCount();
}

/** The photo is divided once, when the finger rests. */
function startFillCount(): void {
  const slider = byId('dwFillN', HTMLInputElement);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    byId('dwFillNLb', HTMLElement).textContent = `颜色数 (${slider.value})`;
    clearTimeout(timer);
    // Each event starts the wait anew, and the slider is read only when it ends. A count equal to
    // the current one draws nothing.
    timer = setTimeout(() => setFillColours(slider.valueAsNumber), FILL_WAIT_MS);
  };
  slider.addEventListener('input', wait);
  slider.addEventListener('change', wait);
}
