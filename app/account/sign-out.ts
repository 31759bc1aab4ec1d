import { myToast } from '../shell/feedback.ts';
import { clearLogin } from '../shell/login.ts';
import { clearProfile } from '../shell/profile.ts';
import { services } from '../shell/services.ts';

/** What people have made on this phone stays; nothing is sent. */
export function signOut(message: string): void {
  clearLogin();
  clearProfile();
  services.refreshMyPage?.();
  myToast(message);
}
