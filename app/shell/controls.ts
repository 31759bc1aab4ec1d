/*
 * Builds lit-html templates for the controls that sheets and pages repeat: choice buttons, a
 * switch, a stepper and a list of colours. They hold no state: each draws the value it is given
 * and reports a press through its callback, so the caller has to change its own value and render
 * again before the control looks different.
 */
import { html, nothing, type TemplateResult } from 'lit-html';

/**
 * Takes the kind of button first, so that chips and options share one template. The boolean in
 * aria-pressed is written out as "true" or "false".
 */
const choice =
  (piece: 'chip' | 'option') =>
  (content: unknown, isOn: boolean, press: () => unknown, look = ''): TemplateResult =>
    html`
    <button class="${piece} ${look} ${isOn ? 'on' : ''}" aria-pressed=${isOn} @click=${press}>${content}</button>`;

/** One of a few words to choose from. */
export const chip = choice('chip');
/** The same with room for a second line. */
export const option = choice('option');

/**
 * The callback isn't told the new state, so `press` has to flip the caller's own. Without an id,
 * `nothing` leaves the attribute out.
 */
export const switchRow = (text: string, on: boolean, press: () => void, id?: string): TemplateResult => html`
  <label class="row">
    ${text}
    <button id=${id ?? nothing} class="switch end ${on ? 'on' : ''}" role="switch" aria-checked=${on} @click=${press}></button>
  </label>`;

/** A value between less and more. */
export const stepper = (
  value: unknown,
  step: (direction: 1 | -1) => void,
  id?: string,
): TemplateResult => html`
  <span class="stepper end num">
    <button aria-label="减" @click=${() => step(-1)}>−</button>
    <b id=${id ?? nothing}>${value}</b>
    <button aria-label="加" @click=${() => step(1)}>＋</button>
  </span>`;

/**
 * The group bears the row's text as its name, because the two buttons are called the same in every
 * stepper.
 */
export const stepperRow = (
  text: string,
  value: unknown,
  step: (direction: 1 | -1) => void,
  id?: string,
): TemplateResult => html`
  <div class="row" role="group" aria-label=${text}>${text}${stepper(value, step, id)}</div>`;

/** Colours to choose from. */
export const dots = (
  colours: string[],
  chosen: string,
  pick: (colour: string) => void,
): TemplateResult => html`
  <div class="dots">
    ${colours.map(
      (colour) => html`
        <button
          class=${colour === chosen ? 'on' : ''}
          aria-label=${colour}
          aria-pressed=${colour === chosen}
          @click=${() => pick(colour)}
        >
          <span class="bead full" style=${`--c:${colour}`}></span>
        </button>`,
    )}
  </div>`;
