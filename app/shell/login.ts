/*
 * Keeps the login in local storage under two keys, one for the sealed token and one for the user's
 * record. Only both together count as a login, so they are stored and cleared as a pair.
 */
import * as v from 'valibot';
import { seal, unseal } from './sealed-text.ts';
import { readRecord, readText, removeText, writeRecord, writeText } from './storage.ts';

const TOKEN = 'zqlt_auth_token';
const USER = 'zqlt_auth_user';

const AuthUser = v.looseObject({ phone: v.optional(v.string()) });
const Login = v.object({ token: v.pipe(v.string(), v.nonEmpty()), user: AuthUser });

/**
 * Looks only whether a token is stored, without unsealing it, so the answer comes at once.
 */
export const isLoggedIn = (): boolean => readRecord(USER, AuthUser) !== null && Boolean(readText(TOKEN));

export const signedInPhone = (): string | undefined => readRecord(USER, AuthUser)?.phone;

export async function readToken(): Promise<string | null> {
  const stored = readText(TOKEN);
  return stored && unseal(stored);
}

/** Keeps the login that the gateway has answered. False when it is none, or can't be kept: then nothing stays. */
export async function storeLogin(answered: unknown): Promise<boolean> {
  const login = v.safeParse(Login, answered);
  if (!login.success) return false;
  const { token, user } = login.output;
  // If the second write fails, the token is already stored, so `clearLogin` has to take it away
  // again.
  if (writeText(TOKEN, await seal(token)) && writeRecord(USER, user)) return true;
  clearLogin();
  return false;
}

export function clearLogin(): void {
  removeText(TOKEN);
  removeText(USER);
}
