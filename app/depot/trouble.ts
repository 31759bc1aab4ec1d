import { html } from 'lit-html';
import type { DepotReading } from './store.ts';

const TEXTS = {
  unreadable: '库存暂时读不出来。原有数据不会改动，请稍后重新打开',
  damaged: '库存数据已损坏，无法显示。再次记录库存时，会先把原数据另存一份',
  newer: '库存由更新版本的应用保存，请先更新应用。原有数据不会改动',
};

/** Says why no stock is shown although there may be some. */
export const troubleNotice = ({ trouble }: DepotReading) =>
  trouble ? html`<p class="card trouble" role="alert">${TEXTS[trouble]}</p>` : '';
