import { html, nothing, type TemplateResult } from 'lit-html';

export const toggleSwitch = (id: string, on: boolean, press: () => void): TemplateResult => html`
  <button id=${id} class="switch end ${on ? 'on' : ''}" role="switch" aria-checked=${on} @click=${press}></button>`;

/** A number that is changed by one, within its limits. */
export function stepper(
  value: number,
  least: number,
  most: number,
  change: (value: number) => void,
  id?: string,
): TemplateResult {
  const step = (by: number) => change(Math.min(Math.max(value + by, least), Math.max(least, most)));
  return html`
    <span class="stepper end num">
      <button aria-label="减" @click=${() => step(-1)}>−</button>
      <b id=${id ?? nothing}>${value}</b>
      <button aria-label="加" @click=${() => step(1)}>＋</button>
    </span>`;
}
