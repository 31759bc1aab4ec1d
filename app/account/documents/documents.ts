import { byId, onPress } from '../../shell/dom.ts';
import { closeMyOverlay } from '../../shell/feedback.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { openOutside } from '../outside.ts';

let publishedAt = '';

/** Shows the built-in copy of the document that is published at the address. */
export function openDocument(address: string, title: string): void {
  // The sheet that leads here would lie over it.
  closeMyOverlay();
  publishedAt = address;
  const copy = byId(address.includes('terms') ? 'tplTerms' : 'tplPrivacy', HTMLTemplateElement);
  byId('webdocTitle', HTMLElement).textContent = title || '文档';
  const body = byId('webdocBody', HTMLElement);
  body.replaceChildren(copy.content.cloneNode(true));
  openLayer('webdocMask');
  body.scrollTop = 0;
}

function closeDocument(): void {
  closeLayer('webdocMask');
  byId('webdocBody', HTMLElement).replaceChildren();
}

export function startDocuments(): void {
  onPress('webdocClose', closeDocument);
  onPress('webdocSource', () => openOutside(publishedAt));
}
