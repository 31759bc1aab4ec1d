import { html, render, type TemplateResult } from 'lit-html';
import { byId } from './dom.ts';
import { closeLayer, closeOnTapBeside, openLayer } from './layers.ts';

const TOAST_SHOWN_MS = 1500;
const TOAST_FADES_MS = 300;

/** A short message in the middle of the screen that goes away by itself. */
export function myToast(text: string): void {
  showToast(text);
}

/** The same for a message that can be over earlier: then the answered function takes it away. */
export function showToast(text: string): () => void {
  const toast = document.createElement('div');
  toast.className = 'toast';
  toast.setAttribute('role', 'status');
  // Some texts begin with an emoji, which no toast shows.
  const sign = /^\p{Extended_Pictographic}\s*/u.exec(text)?.[0] ?? '';
  render(html`<span class="sign">${sign}</span>${text.slice(sign.length)}`, toast);
  document.body.append(toast);
  setTimeout(() => toast.classList.add('fading'), TOAST_SHOWN_MS);
  setTimeout(() => toast.remove(), TOAST_SHOWN_MS + TOAST_FADES_MS);
  return () => toast.remove();
}

/** Opens a page of another area. One that the app lacks says so: a press that does nothing looks broken. */
export function openArea(open: (() => void) | undefined): void {
  if (open) open();
  else myToast('敬请期待');
}

/** Shows the shared bottom sheet with this content, in place of what it held before. */
export function openSheet(content: TemplateResult): void {
  render(content, byId('mySheet', HTMLDivElement));
  openLayer('myOverlay');
}

/** A sheet's first line, with a close mark where there is something to close it with. */
export const sheetTitle = (title: string, onClose?: () => void) => html`
  <header>
    <h2>${title}</h2>
    ${onClose && html`<button class="close" aria-label="关闭" @click=${onClose}><i class="ico ico-close">×</i></button>`}
  </header>`;

export function closeMyOverlay(): void {
  closeLayer('myOverlay');
}

export function startFeedback(): void {
  closeOnTapBeside('myOverlay');
}
