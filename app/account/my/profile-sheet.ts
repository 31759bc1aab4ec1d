/*
 * Lets people change their nickname and portrait in a sheet. All edits go into `draft`, and `draw`
 * builds the sheet from it; nothing reaches the stored profile before `save`. Closing the sheet
 * therefore drops the changes, and the next `editProfile` starts from the stored values.
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import defaultAvatar from '../../look/art/avatar-default.svg';
import guestAvatar from '../../look/art/avatar-guest.svg';
import { albumPickAsFile } from '../../shell/album-picker.ts';
import { closeMyOverlay, myToast, openSheet, sheetTitle } from '../../shell/feedback.ts';
import { isLayerOpen } from '../../shell/layers.ts';
import { isLoggedIn } from '../../shell/login.ts';
import { decodePicture, pictureSize, readableCanvas } from '../../shell/picture.ts';
import { avatar, isPicture, nickname, storeProfile } from '../../shell/profile.ts';
import { services } from '../../shell/services.ts';

const AVATAR_SIDE = 256;

/** What the sheet shows until it is saved. */
let draft = { avatar: '', nickname: '' };

export function editProfile(): void {
  // A new object at each opening, which `pickAvatar` relies on to tell one editing session from
  // another.
  draft = { avatar: avatar(), nickname: nickname() };
  draw();
}

function draw(): void {
  const picture = isPicture(draft.avatar) ? draft.avatar : isLoggedIn() ? defaultAvatar : guestAvatar;
  // Only notes the name without drawing, since the field already shows it. Without this, a redraw
  // after choosing a picture would put the old name back.
  const rename = ({ target }: Event) => {
    draft.nickname = (target as HTMLInputElement).value;
  };
  openSheet(html`
    ${sheetTitle('编辑资料', closeMyOverlay)}
    <div class="portrait">
      <span class="face"><img src=${picture} alt=""></span>
      <div>
        <button class="btn" @click=${pickAvatar}><i class="ico ico-picture">🖼</i> 从图库选择</button>
        <button class="btn" @click=${() => setAvatar('')}><i class="ico ico-undo">↺</i> 恢复默认头像</button>
      </div>
    </div>
    <p class="soft"><span class="sign">v440：</span>仅从图库选（无拍照/浏览入口）；自动裁剪为正方形并压缩</p>
    <label class="name">昵称<input class="field" maxlength="12" .value=${live(draft.nickname)} @input=${rename}></label>
    <button class="btn go" @click=${save}>保存</button>`);
}

function setAvatar(picture: string): void {
  draft.avatar = picture;
  draw();
}

function pickAvatar(): void {
  if (!window.AlbumBridge) {
    myToast('当前环境不支持图库选图');
    return;
  }
  // Choosing and decoding take time, and meanwhile the sheet may have been closed or opened anew.
  const edited = draft;
  albumPickAsFile(async (file) => {
    if (!file) return;
    try {
      const portrait = await cutPortrait(file);
      // Drops a portrait that comes too late. It would otherwise open a closed sheet again or land
      // in a later draft.
      if (edited === draft && isLayerOpen('myOverlay')) setAvatar(portrait);
    } catch {
      myToast('图片读取失败，请换一张');
    }
  });
}

/** The largest square in the middle of a picture, small enough to be stored. */
async function cutPortrait(file: File): Promise<string> {
  const picture = await decodePicture(file);
  const { width, height } = pictureSize(picture);
  // A picture of 400 by 300 gives a side of 300, cut from 50 pixels in at the left and 0 at the
  // top, then scaled to 256 by 256. Smaller pictures are scaled up to the same size.
  const side = Math.min(width, height);
  const context = readableCanvas(AVATAR_SIDE, AVATAR_SIDE);
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  // Transparent parts would turn black.
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, AVATAR_SIDE, AVATAR_SIDE);
  const [left, top] = [(width - side) / 2, (height - side) / 2];
  context.drawImage(picture, left, top, side, side, 0, 0, AVATAR_SIDE, AVATAR_SIDE);
  return context.canvas.toDataURL('image/jpeg', 0.85);
}

function save(): void {
  // On failure the sheet stays open with the draft, so nothing typed is lost.
  if (!storeProfile(draft.nickname, draft.avatar)) {
    myToast('保存失败，手机存储空间不足');
    return;
  }
  closeMyOverlay();
  services.refreshMyPage?.();
  myToast('✅ 已保存');
}
