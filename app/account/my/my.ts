/*
 * Runs the account page: its face and name, its figures and the cells that lead to other sheets
 * and areas. `startMyPage` wires the buttons once and offers `refreshMyPage` as a service, so that
 * sheets and sign-in can have the page redrawn after a change without importing it. A change to
 * the drawings redraws the figures only.
 */
import { html, render } from 'lit-html';
import { loadSavedDrawings } from '../../drawings/store.ts';
import defaultAvatar from '../../look/art/avatar-default.svg';
import guestAvatar from '../../look/art/avatar-guest.svg';
import { byId, onPress } from '../../shell/dom.ts';
import { myToast, openArea } from '../../shell/feedback.ts';
import { isLoggedIn } from '../../shell/login.ts';
import { avatar, isPicture, nickname } from '../../shell/profile.ts';
import { services } from '../../shell/services.ts';
import { readText, writeRecord, writeText } from '../../shell/storage.ts';
import { openAuth } from '../auth/auth.ts';
import { copyToClipboard } from '../copy.ts';
import { openPoints, readPoints } from '../points/points.ts';
import { signOut } from '../sign-out.ts';
import { openFeedback } from './about.ts';
import { openFavorites, readFavorites } from './favorites.ts';
import { editProfile } from './profile-sheet.ts';
import { openSettings } from './settings.ts';

const UID = 'zqlt_device_id';

/** Tells which version of the page last ran on a phone. */
const PAGE_VERSION = 'zqlt_pgv';

/** Draws the page as things stand: signed in or not, with the latest figures. */
function refreshMyPage(): void {
  const isUser = isLoggedIn();
  byId('myNickname', HTMLElement).textContent = nickname();
  // Signed out, the guest picture is shown whatever avatar is stored.
  render(isUser ? userFace(avatar()) : face(guestAvatar), byId('myAvatar', HTMLElement));
  // Called for guests too, so the identifier is made on the first refresh even though its row
  // stays hidden.
  byId('myUid', HTMLElement).textContent = uid();
  byId('myUidRow', HTMLElement).hidden = !isUser;
  byId('myAuthBtn', HTMLElement).textContent = isUser ? '退出账号' : '登录';
  refreshFigures();
}

const face = (picture: string) => html`<img src=${picture} alt="">`;

/** Older versions stored a character as well. */
const userFace = (avatar: string) =>
  isPicture(avatar) ? face(avatar) : avatar && !avatar.startsWith('data:') ? avatar : face(defaultAvatar);

/**
 * Counts afresh from storage each time. Reading the points also books the first gift when there is
 * no record yet.
 */
function refreshFigures(): void {
  const show = (id: string, value: number) => {
    const figure = byId(id, HTMLElement).querySelector('b');
    if (figure) figure.textContent = String(value);
  };
  show('statDrawings', loadSavedDrawings().length);
  show('statFavs', readFavorites().length);
  show('statPoints', readPoints().points);
}

/** What tells this phone apart when people ask for help; made on first use. */
function uid(): string {
  const known = readText(UID);
  if (known) return known;
  // Cuts the leading "0." off a random fraction in base 36 and fills short ones with zeros. For
  // 0.5 the text is "0.i", which gives "i00000" for a count of six.
  const characters = (count: number) =>
    Math.random()
      .toString(36)
      .slice(2, 2 + count)
      .padEnd(count, '0');
  // D and ten characters, eleven in all. It is random and not checked against other phones.
  const made = `D${characters(6)}${characters(4)}`.toUpperCase();
  writeText(UID, made);
  return made;
}

async function copyUid(): Promise<void> {
  myToast((await copyToClipboard(uid())) ? '已复制 UID' : '复制失败');
}

function signInOrOut(): void {
  // Nothing is passed to go on with, so after signing in people simply stay on this page.
  if (!isLoggedIn()) openAuth('pwd');
  else if (confirm('退出后本机的昵称与头像将被清除（图纸与收藏仍保留）。确定退出？')) {
    signOut('已退出');
  }
}

export function startMyPage(): void {
  writeRecord(PAGE_VERSION, { v: 'v76g', t: Date.now() });
  // Set before the first drawing and before any button can be pressed, as the sheets skip the
  // refresh silently when the service is absent.
  services.refreshMyPage = refreshMyPage;
  const openDrawings = () => services.showMyDrawingsPage?.();
  onPress('myAvatar', editProfile);
  onPress('myNickname', editProfile);
  onPress('myUidRow', copyUid);
  onPress('mySettings', openSettings);
  onPress('statDrawings', openDrawings);
  onPress('statFavs', openFavorites);
  onPress('statPoints', openPoints);
  onPress('myDrawingsCell', openDrawings);
  // The service is looked up at the press and not here, so the guide may register itself after
  // this page has started.
  onPress('myGuideCell', () => openArea(services.openGuide));
  onPress('myFeedbackCell', openFeedback);
  onPress('myCreatorCell', () => openArea(services.openCreatorPage));
  onPress('myAuthBtn', signInOrOut);
  document.addEventListener('drawingsChanged', refreshFigures);
  refreshMyPage();
}
