import { html, type TemplateResult } from 'lit-html';

export const PRESETS =
  '#000000 #ffffff #ff3b30 #ff9500 #ffcc00 #34c759 #00c7be #007aff #7C5CFC #ff2d92'.split(' ');

export const chip = (text: string, on: boolean, press: () => void, look = ''): TemplateResult => html`
  <button class="chip ${look} ${on ? 'on' : ''}" @click=${press}>${text}</button>`;

export const switchRow = (text: string, on: boolean, press: () => void): TemplateResult => html`
  <label class="row">
    ${text}<button class="switch end ${on ? 'on' : ''}" role="switch" aria-checked=${on} @click=${press}></button>
  </label>`;

/** A value between less and more. */
export const stepper = (value: unknown, step: (direction: 1 | -1) => void): TemplateResult => html`
  <span class="stepper end num">
    <button aria-label="减" @click=${() => step(-1)}>−</button>
    <b>${value}</b>
    <button aria-label="加" @click=${() => step(1)}>＋</button>
  </span>`;

export const stepperRow = (text: string, value: unknown, step: (direction: 1 | -1) => void) => html`
  <div class="row">${text}${stepper(value, step)}</div>`;

export const dots = (colors: string[], chosen: string, pick: (color: string) => void): TemplateResult => html`
  <div class="dots">
    ${colors.map(
      (color) => html`
        <button class=${color === chosen ? 'on' : ''} aria-label=${color} @click=${() => pick(color)}>
          <span class="bead full" style=${`--c:${color}`}></span>
        </button>`,
    )}
  </div>`;

export interface Range {
  min: number;
  max: number;
  step: number;
}

/** A slider that answers when it is let go, or at every move when `live`. */
export function slider(
  name: string,
  { min, max, step }: Range,
  value: number,
  take: (value: number) => void,
  live = false,
): TemplateResult {
  const read = (event: Event) => take(Number((event.target as HTMLInputElement).value));
  return html`
    <input type="range" aria-label=${name} min=${min} max=${max} step=${step} .value=${String(value)}
      @input=${live ? read : null} @change=${live ? null : read}>`;
}
