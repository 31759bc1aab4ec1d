/*
 * Lists the user's own uploads with the state of each and the reviewer's reason. Opening shows a
 * waiting text, checks the sign-in, asks the cloud and ends in either rows or a message, with a
 * button where the user can do something about it. Everything on the page goes through `show`,
 * which replaces message and rows together.
 */
import { html, render, type TemplateResult } from 'lit-html';
import * as v from 'valibot';
import emptyPicture from '../../look/art/empty.svg';
import { byId, onPress } from '../../shell/dom.ts';
import { communityCall } from '../../shell/gateway.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { listOf, maybe } from '../../shell/lenient.ts';
import { readToken } from '../../shell/login.ts';
import { services } from '../../shell/services.ts';

const text = maybe(v.string());
const UploadRow = v.object({ title: text, status: text, reviewNote: text, imgUrl: text });
type UploadRow = v.InferOutput<typeof UploadRow>;
const Uploads = v.object({ rows: listOf(UploadRow) });

/**
 * Also stands in for a status that is missing or unknown, see `upload`.
 */
const WAITING = { label: '审核中', tag: 'wait' };
const STATES = new Map([
  ['pending', WAITING],
  ['approved', { label: '已发布', tag: 'ok' }],
  ['rejected', { label: '已驳回', tag: 'miss' }],
  ['taken_down', { label: '已下架', tag: 'miss' }],
]);

let latestOpening = 0;

export async function openMyUploads(): Promise<void> {
  const opening = ++latestOpening;
  openLayer('cmlUploadsPage');
  show('加载中…');
  if (!(await readToken())) {
    askToSignIn('登录后可查看投稿');
    return;
  }
  const { code, message, data } = await communityCall('myUploads');
  // Retrying or reopening starts another request. If the first answer comes after the second
  // opening, it is dropped here, and the second one fills the page.
  if (opening !== latestOpening) return;
  const uploads = v.safeParse(Uploads, data);
  // This has to come before the general failure, which would offer a retry where signing in is
  // needed.
  if (code === 401) askToSignIn('登录已失效，请重新登录');
  else if (code !== 0 || !uploads.success)
    show(message || '加载失败', [], html`<button class="btn go" @click=${openMyUploads}>重试</button>`);
  else if (!uploads.output.rows.length) show('还没有投稿，去「我的图纸·作品」点「投稿」吧');
  else show('', uploads.output.rows);
}

const closeMyUploads = (): void => closeLayer('cmlUploadsPage');

function askToSignIn(reason: string): void {
  // `openMyUploads` goes along so that the sign-in can lead back to a freshly loaded list.
  const signIn = () => services.openSignIn?.('pwd', openMyUploads);
  show(reason, [], html`<button class="btn go" @click=${signIn}>登录</button>`);
}

/**
 * Leaving out `rows` empties the list, so no old uploads stay below a message. An absent `cure`
 * renders as nothing.
 */
function show(state: string, rows: UploadRow[] = [], cure?: TemplateResult): void {
  const place = byId('cmluState', HTMLElement);
  place.hidden = !state;
  render(html`<img src=${emptyPicture} alt=""><span class="soft">${state}</span>${cure}`, place);
  render(rows.map(upload), byId('cmluList', HTMLElement));
}

function upload({ title, status, reviewNote, imgUrl }: UploadRow) {
  const { label, tag } = STATES.get(status ?? '') ?? WAITING;
  return html`
    <li class="row">
      ${imgUrl ? html`<img class="thumb" src=${imgUrl} alt="" loading="lazy">` : html`<i class="thumb"></i>`}
      <div>
        <b>${title}<span class="tag ${tag}">${label}</span></b>
        ${reviewNote && html`<p>理由：${reviewNote}</p>`}
      </div>
    </li>`;
}

export function startUploads(): void {
  onPress('cmluBack', closeMyUploads);
}
