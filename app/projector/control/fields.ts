import { html, type TemplateResult } from 'lit-html';

export const PRESETS =
  '#000000 #ffffff #ff3b30 #ff9500 #ffcc00 #34c759 #00c7be #007aff #7C5CFC #ff2d92'.split(' ');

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
