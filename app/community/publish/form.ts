/*
 * Turns the picked drawings into a batch that the user names, sorts into themes and sends.
 * `openForm` takes copies of the choices, the cards edit those copies in place, and `publish`
 * checks the sign-in and the fields before `sendAll` submits them in turn. Drawings that arrive
 * are also taken out of the pick page's selection; those that fail become the new batch. The
 * identity of the `items` array tells a running batch whether the form is still its own.
 */
import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { loadSavedDrawings, metaOf } from '../../drawings/store.ts';
import { gridOfPattern } from '../../pattern/shared-grid.ts';
import { assign } from '../../shell/assign.ts';
import { chip } from '../../shell/controls.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { communityCall } from '../../shell/gateway.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { readToken } from '../../shell/login.ts';
import { penName } from '../../shell/profile.ts';
import { services } from '../../shell/services.ts';
import { THEMES, type Theme } from '../item.ts';
import { type Choice, closePick, unpick } from './pick.ts';
import { previewOf } from './preview.ts';
import { refreshStats } from './stats.ts';
import { openMyUploads } from './uploads.ts';

interface BatchItem extends Choice {
  theme: Theme;
  /** The user chose this drawing's theme by itself. */
  isTouched: boolean;
}

const LONGEST_TITLE = 20;

const form = {
  items: [] as BatchItem[],
  /** Kept for the next time. */
  theme: 'animal' as Theme,
};

export function openForm(choices: Choice[]): void {
  if (!choices.length) {
    myToast('请先选择图纸');
    return;
  }
  // Copies, so that names typed here don't change the pick page's choices. That is why `unpick`
  // has to compare ids, not objects.
  form.items = choices.map((choice) => ({ ...choice, theme: form.theme, isTouched: false }));
  // The consent holds for one batch and has to be given anew for the next.
  byId('bfmAgree', HTMLInputElement).checked = false;
  complain('');
  draw();
  openLayer('batchFormPage');
}

const closeForm = (): void => closeLayer('batchFormPage');

function complain(fault: string): void {
  const line = byId('bfmErr', HTMLElement);
  line.textContent = fault;
  if (fault) line.scrollIntoView({ block: 'nearest' });
}

function draw(): void {
  byId('bfmTip', HTMLElement).textContent = `已选 ${form.items.length} 张图纸`;
  render(themeChips(form.theme, chooseForAll), byId('bfmThemes', HTMLElement));
  render(form.items.map(card), byId('bfmItems', HTMLElement));
}

const themeChips = (chosen: Theme, choose: (theme: Theme) => void) =>
  Object.entries(THEMES).map(([theme, label]) => chip(label, theme === chosen, () => choose(theme as Theme)));

function chooseForAll(theme: Theme): void {
  form.theme = theme;
  // A theme chosen on a single card outlasts a later choice for the whole batch.
  for (const item of form.items) if (!item.isTouched) item.theme = theme;
  draw();
}

function card(item: BatchItem) {
  const rename = ({ target }: Event) => {
    // No drawing is needed here, as the field already shows what was typed.
    item.title = (target as HTMLInputElement).value;
  };
  const choose = (theme: Theme) => {
    assign(item, { theme, isTouched: true });
    draw();
  };
  // `live` compares with what the field holds now. If a card was drawn with "A", changed to "B" by
  // hand and is next drawn with "A", lit would otherwise see no change and leave "B" standing.
  return html`
    <section class="card item">
      ${item.picture ? html`<img class="thumb" src=${item.picture} alt="">` : html`<i class="thumb"></i>`}
      <div>
        <input
          class="field"
          maxlength=${LONGEST_TITLE}
          placeholder="图纸名字（1-20字）"
          .value=${live(item.title)}
          @input=${rename}
        >
        <div class="chips">${themeChips(item.theme, choose)}</div>
      </div>
    </section>`;
}

/** What keeps the batch from being sent; empty when nothing does. */
function faultOf(items: BatchItem[]): string {
  if (!byId('bfmAgree', HTMLInputElement).checked) return '请先勾选原创授权声明';
  // The field's `maxlength` limits typing, not a title that came with the drawing, so the length
  // is checked here too. Index 2 is reported as the third drawing.
  const unnamed = items.findIndex(({ title }) => !title.trim() || title.trim().length > LONGEST_TITLE);
  return unnamed < 0 ? '' : `第 ${unnamed + 1} 张：请填写图纸名字（1-20 字）`;
}

async function publish(): Promise<void> {
  const button = byId('bfmGo', HTMLButtonElement);
  // From the first moment on: a second tap would send everything again.
  button.disabled = true;
  const isSignedIn = Boolean(await readToken());
  // Signing in comes first; the fields are not looked at until then.
  const fault = isSignedIn ? faultOf(form.items) : '发布需先登录';
  complain(fault);
  if (!isSignedIn) services.openSignIn?.('pwd');
  // Waiting here keeps the button disabled until the last drawing has been sent.
  if (!fault) await sendAll(form.items, button);
  button.disabled = false;
}

/** Sends the drawings one after another, and says how many have arrived. The others stay, as they were filled in. */
async function sendAll(items: BatchItem[], button: HTMLButtonElement): Promise<void> {
  const failed: BatchItem[] = [];
  for (const [at, item] of items.entries()) {
    button.textContent = `发布中 ${at + 1}/${items.length}…`;
    if (await submit(item)) unpick(item);
    else failed.push(item);
  }
  button.textContent = '开始发布';

  const failures = failed.length ? `，失败 ${failed.length} 张` : '';
  myToast(`发布完成：成功 ${items.length - failed.length} 张${failures}，审核通过后上架`);
  // Refreshed even when the form has been left, since some drawings may have arrived.
  void refreshStats();
  // Whoever has gone on to something else is left there.
  if (items !== form.items || !isLayerOpen('batchFormPage')) return;
  if (failed.length) {
    // These are the same objects, so names and themes stay as filled in. The array is new, and a
    // retry sends just these.
    form.items = failed;
    draw();
    complain('以上图纸没有发布成功，可以再试一次');
    return;
  }
  // Both pages are closed before the uploads open, so the way back doesn't lead through a finished
  // batch.
  closeForm();
  closePick();
  void openMyUploads();
}

/** Whether the drawing has arrived. One without a pattern, or deleted meanwhile, can't. */
async function submit({ id, title, theme }: BatchItem): Promise<boolean> {
  // Looked up by name at the moment of sending, because a choice carries no pattern.
  const drawing = loadSavedDrawings().find(({ name }) => name === id);
  const pattern = drawing && metaOf(drawing)?.pixelData;
  const previewPng = pattern && previewOf(pattern);
  // This covers a deleted drawing, one without a pattern, and a preview that couldn't be encoded,
  // for which `previewOf` gives an empty string.
  if (!previewPng) return false;
  const gridData = gridOfPattern(pattern);
  const { code } = await communityCall('submit', {
    title: title.trim(),
    theme,
    w: gridData.w,
    h: gridData.h,
    gridData,
    previewPng,
    nick: penName(),
  });
  return code === 0;
}

export function startForm(): void {
  onPress('bfmBack', closeForm);
  // Both buttons just close the form; the selection on the pick page stays as it was.
  onPress('bfmRepick', closeForm);
  onPress('bfmGo', publish);
}
