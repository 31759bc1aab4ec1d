import { byId, onEnter, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { authCall, type GatewayReply } from '../../shell/gateway.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { clearLogin, signedInPhone, storeLogin } from '../../shell/login.ts';
import { services } from '../../shell/services.ts';

type AuthMode = 'pwd' | 'code' | 'register' | 'reset';

interface ModeTexts {
  title: string;
  go: string;
  other: string;
}

const MODES: Record<AuthMode, ModeTexts> = {
  pwd: { title: '登录', go: '登录', other: '验证码登录' },
  code: { title: '登录', go: '登录', other: '密码登录' },
  register: { title: '注册', go: '注册并登录', other: '返回登录' },
  reset: { title: '重置密码', go: '重置密码', other: '返回登录' },
};

const PHONE = /^1[3-9]\d{9}$/;
const PASSWORD_LENGTH = /^.{6,32}$/s;
const SEND_AGAIN_AFTER_S = 60;
const NO_SMS = 503;

const auth = {
  mode: 'pwd' as AuthMode,
  /** Until the cloud says that it sends no text messages. */
  hasSms: true,
  /** What people wanted to do when they were asked to sign in. */
  goOn: undefined as (() => void) | undefined,
};

const field = (name: string) => byId(`zqmemAuth${name}`, HTMLInputElement);
const part = (name: string) => byId(`zqmemAuth${name}`, HTMLElement);

export function openAuth(mode: AuthMode = 'pwd', goOn?: () => void): void {
  auth.goOn = goOn;
  setMode(mode);
  openLayer('zqmemAuthMask');
}

const closeAuth = (): void => closeLayer('zqmemAuthMask');

/** An answer still on its way signs in, and leads nowhere. */
function cancel(): void {
  auth.goOn = undefined;
  closeAuth();
}

function setMode(mode: AuthMode): void {
  auth.mode = mode;
  const { title, go, other } = MODES[mode];
  const isLogin = mode === 'pwd' || mode === 'code';
  part('Title').textContent = title;
  part('Go').textContent = go;
  part('Switch').textContent = other;
  field('Pwd').hidden = mode === 'code';
  field('Pwd').autocomplete = mode === 'pwd' ? 'current-password' : 'new-password';
  field('Pwd').placeholder = mode === 'reset' ? '新密码（6-32 位）' : '密码（6-32 位）';
  part('CodeRow').hidden = mode === 'pwd' || !auth.hasSms;
  part('Register').hidden = !isLogin;
  part('Forgot').hidden = !isLogin;
  complain('');
}

function complain(fault: string): void {
  part('Err').textContent = fault;
}

/** The phone number as typed, or null after saying that it is none. */
function checkedPhone(): string | null {
  const phone = field('Phone').value.trim();
  const isPhone = PHONE.test(phone);
  complain(isPhone ? '' : '手机号格式不正确');
  return isPhone ? phone : null;
}

async function sendCode(): Promise<void> {
  const phone = checkedPhone();
  if (!phone) return;
  const button = byId('zqmemAuthSendCode', HTMLButtonElement);
  button.disabled = true;
  const scene = auth.mode === 'register' || auth.mode === 'reset' ? auth.mode : 'login';
  const { code, message } = await authCall('sendCode', { phone, scene });
  if (code === 0) {
    myToast('验证码已发送');
    countDown(button);
    return;
  }
  button.disabled = false;
  if (code === NO_SMS) {
    goOnWithoutSms();
    myToast('短信服务未开通，请用密码');
  } else complain(message || '发送失败');
}

function countDown(button: HTMLButtonElement): void {
  // The time goes on while people are in another app to read the code, and timers don't.
  const sentAt = Date.now();
  const show = () => {
    const seconds = SEND_AGAIN_AFTER_S - Math.round((Date.now() - sentAt) / 1000);
    button.disabled = seconds > 0;
    button.textContent = seconds > 0 ? `${seconds}s 后重发` : '获取验证码';
    if (seconds <= 0) clearInterval(timer);
  };
  const timer = setInterval(show, 1000);
  show();
}

/** Code fields stay hidden until the app starts again. */
function goOnWithoutSms(): void {
  auth.hasSms = false;
  setMode(auth.mode);
}

/** What the chosen mode asks the cloud, or what is wrong with the fields. */
function requestOf(phone: string): { op: string; fields: object } | string {
  const password = field('Pwd').value;
  const code = field('Code').value.trim();
  const isLongEnough = PASSWORD_LENGTH.test(password);
  switch (auth.mode) {
    case 'register':
      if (!isLongEnough) return '密码需 6-32 位';
      return { op: 'register', fields: { phone, password, ...(auth.hasSms && { code }) } };
    case 'reset':
      if (!isLongEnough) return '新密码需 6-32 位';
      return { op: 'resetPwd', fields: { phone, newPassword: password, code } };
    case 'code':
      return { op: 'login', fields: { phone, code } };
    case 'pwd':
      if (!password) return '请输入密码';
      return { op: 'login', fields: { phone, password } };
  }
}

async function go(): Promise<void> {
  const phone = checkedPhone();
  if (!phone) return;
  if (auth.mode === 'code' && !auth.hasSms) {
    setMode('pwd');
    return;
  }
  const request = requestOf(phone);
  if (typeof request === 'string') {
    complain(request);
    return;
  }
  const { mode } = auth;
  const button = byId('zqmemAuthGo', HTMLButtonElement);
  button.disabled = true;
  const reply = await authCall(request.op, request.fields);
  const isDone = reply.code === 0 && (await finish(mode, reply));
  button.disabled = false;
  if (reply.code === NO_SMS) {
    goOnWithoutSms();
    complain('短信未开通：请用密码登录/注册');
  } else if (!isDone) complain(reply.message || '操作失败');
}

/** False when the cloud says that all is well, and yet nobody is signed in. */
async function finish(mode: AuthMode, { data }: GatewayReply): Promise<boolean> {
  if (mode !== 'reset' && !(await storeLogin(data))) return false;
  // Or one press would sign in again after signing out.
  field('Pwd').value = '';
  field('Code').value = '';
  closeAuth();
  // A reset ends every login of the account, also the one on this phone.
  if (mode === 'reset' && signedInPhone() === field('Phone').value.trim()) clearLogin();
  services.refreshMyPage?.();
  if (mode === 'reset') {
    setMode('pwd');
    myToast('密码已重置，请重新登录');
  } else {
    myToast(mode === 'register' ? '注册成功' : '登录成功');
    auth.goOn?.();
  }
  return true;
}

export function startAuth(): void {
  services.openSignIn = openAuth;
  onPress('zqmemAuthClose', cancel);
  onPress('zqmemAuthGo', go);
  for (const name of ['Phone', 'Pwd', 'Code']) {
    field(name).addEventListener(
      'keydown',
      onEnter(() => part('Go').click()),
    );
  }
  onPress('zqmemAuthSendCode', sendCode);
  onPress('zqmemAuthSwitch', () => setMode(auth.mode === 'pwd' ? 'code' : 'pwd'));
  onPress('zqmemAuthRegister', () => setMode('register'));
  onPress('zqmemAuthForgot', () => setMode('reset'));
}
