import { html, render, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { byId, onEnter } from '../shell/dom.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../shell/layers.ts';

/** The depot's sheets, lowest first. */
const SHEETS = [
  'btEditMask',
  'btBreakMask',
  'btRpMask',
  'btPickerMask',
  'btActMask',
  'btPromptMask',
  'btConfirmMask',
] as const;

type SheetId = (typeof SHEETS)[number];

/** Opens a sheet, or shows it anew while it is open. */
export function showSheet(id: SheetId, content: TemplateResult): void {
  render(content, byId(id, HTMLElement).firstElementChild as HTMLElement);
  openLayer(id);
}

/** The last line of a sheet: the way out, and what it is there for. */
export const sheetButtons = (id: SheetId, text: string, press: () => void, isDangerous = false) => html`
  <div class="answers">
    <button class="btn" @click=${() => closeLayer(id)}>取消</button>
    <button class=${isDangerous ? 'btn miss' : 'btn go'} @click=${press}>${text}</button>
  </div>`;

interface Action {
  label: string;
  danger?: boolean;
  run: () => void;
}

/** Offers what can be done with something. The sheet closes before the chosen action runs. */
export function actionSheet(actions: Action[]): void {
  const row = ({ label, danger, run }: Action) => html`
    <button
      class=${danger ? 'row bad' : 'row'}
      @click=${() => {
        closeLayer('btActMask');
        run();
      }}
    >
      ${label}
    </button>`;
  showSheet(
    'btActMask',
    html`
      <div class="body">${actions.map(row)}</div>
      <button class="btn quiet" @click=${() => closeLayer('btActMask')}>取消</button>`,
  );
}

interface Question {
  title: string;
  text: string;
  button?: string;
  isDangerous?: boolean;
  confirm: () => void;
}

export function askToConfirm({ title, text, button = '确定', isDangerous, confirm }: Question): void {
  const press = () => {
    closeLayer('btConfirmMask');
    confirm();
  };
  showSheet(
    'btConfirmMask',
    html`
      <h2>${title}</h2>
      <p class="body">${text}</p>
      ${sheetButtons('btConfirmMask', button, press, isDangerous)}`,
  );
}

const FOCUS_AFTER_MS = 80;

interface TextQuestion {
  title: string;
  placeholder: string;
  value: string;
  confirm: (text: string) => void;
}

export function askForText({ title, placeholder, value, confirm }: TextQuestion): void {
  const field = () => byId('btPromptInput', HTMLInputElement);
  const press = () => {
    closeLayer('btPromptMask');
    confirm(field().value);
  };
  showSheet(
    'btPromptMask',
    html`
      <h2>${title}</h2>
      <input id="btPromptInput" class="field" placeholder=${placeholder} .value=${live(value)} @keydown=${onEnter(press)}>
      ${sheetButtons('btPromptMask', '确定', press)}`,
  );
  // The phone's keyboard comes up only for a field that is shown already.
  setTimeout(() => field().focus(), FOCUS_AFTER_MS);
}

export function startDepotSheets(): void {
  for (const id of SHEETS) closeOnTapBeside(id);
}
