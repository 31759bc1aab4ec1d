/*
 * Fills and opens the creator's page: name, face, up to two recent drawings and the upload
 * figures. What is local is drawn before the page opens, while the figures come from the cloud and
 * fill in later. From here the buttons lead on to picking drawings or to the user's uploads.
 */
import { html, render } from 'lit-html';
import { loadSavedDrawings, loadThumbnail } from '../../drawings/store.ts';
import mascot from '../../look/art/mascot-carry.svg';
import { byId, onPress } from '../../shell/dom.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { avatar, isPicture, nickname } from '../../shell/profile.ts';
import { services } from '../../shell/services.ts';
import { openPick } from './pick.ts';
import { refreshStats } from './stats.ts';
import { openMyUploads } from './uploads.ts';

function openCreatorPage(): void {
  byId('creatorName', HTMLElement).textContent = nickname();
  const picture = avatar();
  // Without a picture the name's first character stands in. Spreading keeps an emoji whole where
  // `nickname()[0]` would cut it in half.
  render(
    isPicture(picture) ? html`<img src=${picture} alt="">` : [...nickname()][0],
    byId('creatorFace', HTMLElement),
  );
  showLatestDrawings();
  openLayer('creatorPage');
  void refreshStats();
}

/** What could be published next. */
function showLatestDrawings(): void {
  // Cutting to two comes first, so no more than two thumbnails are loaded; one that is missing
  // leaves its place empty.
  const pictures = loadSavedDrawings().slice(0, 2).map(loadThumbnail).filter(Boolean);
  const nothing = html`<img class="mascot" src=${mascot} alt="">`;
  render(
    pictures.length ? pictures.map((picture) => html`<img src=${picture} alt="">`) : nothing,
    byId('creatorPile', HTMLElement),
  );
}

const closeCreatorPage = (): void => closeLayer('creatorPage');

export function startCreator(): void {
  services.openCreatorPage = openCreatorPage;
  onPress('creatorBack', closeCreatorPage);
  onPress('creatorPublish', openPick);
  onPress('creatorUploads', openMyUploads);
}
