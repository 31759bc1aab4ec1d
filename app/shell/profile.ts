import { readText, removeText, writeText } from './storage.ts';

const NICKNAME = 'zqlt_nickname';
const AVATAR = 'zqlt_avatar';
const ANYBODY = '拼豆爱好者';
const LONGEST_NICKNAME = 12;

/** Avatars of older versions, which stand for the default picture now. */
const RETIRED = ['👤', '🐘', '🎨', '🌈', '⭐', '🔥', '🌸', '🍀', '💎', '🐱', '🐻', '🚀'];

export const nickname = (): string => readText(NICKNAME) || ANYBODY;

/** What the library shows beside an upload; empty when the user has chosen no name. */
export const penName = (): string => (readText(NICKNAME) ?? '').trim().slice(0, LONGEST_NICKNAME);

/** The address of a picture, another short text of older versions, or empty for the default picture. */
export function avatar(): string {
  const stored = readText(AVATAR) ?? '';
  return RETIRED.includes(stored) ? '' : stored;
}

export const isPicture = (avatar: string): boolean => /^(data:image|https?:)/.test(avatar);

/** False when the phone has no room for it. */
export const storeProfile = (nickname: string, avatar: string): boolean =>
  writeText(AVATAR, avatar) && writeText(NICKNAME, nickname.trim() || ANYBODY);

export function clearProfile(): void {
  removeText(NICKNAME);
  removeText(AVATAR);
}
