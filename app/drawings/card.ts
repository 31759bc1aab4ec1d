import { html, type TemplateResult } from 'lit-html';
import { onceAtATime } from '../shell/dom.ts';
import { deleteDrawing, type SavedDrawing } from './store.ts';

interface CardParts {
  /** Empty when it can't be loaded. */
  picture: string;
  open: () => void;
  /** The character that the delete button's icon stands for. */
  deleteSign: string;
  details?: TemplateResult;
}

/** A drawing in a list: a press opens it, its small button deletes it. */
export const drawingCard = (
  { name, title }: SavedDrawing,
  { picture, open, deleteSign, details }: CardParts,
): TemplateResult => html`
  <div class="drawing">
    <button class="work" @click=${open}>
      ${picture ? html`<img src=${picture} alt="">` : html`<i class="blank"></i>`}
      <b>${title || '图纸'}</b>
      ${details}
    </button>
    <button class="press remove" aria-label="删除" @click=${onceAtATime(() => deleteDrawing(name))}>
      <i class="ico ico-close">${deleteSign}</i>
    </button>
  </div>`;
