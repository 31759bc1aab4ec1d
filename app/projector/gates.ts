import { beadingRun } from '../canvas/beading-run.ts';
import { myToast } from '../shell/feedback.ts';
import { succeeds } from '../shell/http.ts';
import { answerNative } from '../shell/native.ts';
import { services } from '../shell/services.ts';
import { openProjectorControlPage } from './control/page.ts';
import { ProjectorBoxProtocol } from './protocol.ts';
import { forgetConnection, isKnown, readConnection, storeToken } from './records.ts';
import { initProjection } from './sender.ts';

const GATE_TIMEOUT_MS = 4000;
const SCAN_TIMEOUT_MS = 5000;
const RESUMING = '恢复上次连接…';
const CONNECTION_FAILED = '连接投影失败：确认投影已开机且与手机同 Wi-Fi';

/** Who goes on once a box is connected: the beading guide, or a creative mode on its way to the full screen. */
interface Waiting {
  isBeading: boolean;
  proceed(): void;
}

/** Null once they have left their page: no scanner or page may open over whatever they do then. */
let waiting: Waiting | null = null;

function stopWaiting(): void {
  waiting = null;
}

const activate = (timeout: number): Promise<boolean> =>
  succeeds(ProjectorBoxProtocol.activate(readConnection()), timeout);

/** Whether the box known from last time is still there and takes our token. */
async function resumeConnection(): Promise<boolean> {
  if (!isKnown(readConnection())) return false;
  myToast(RESUMING);
  return activate(GATE_TIMEOUT_MS);
}

function scan(): void {
  myToast('请扫描投影仪二维码');
  window.ActivatorBridge?.reconnectScan();
}

let entering = false;

/** The beading guide's way to the control page. */
async function projectBeading(): Promise<void> {
  if (!beadingRun.session) {
    myToast('图纸数据未就绪，请先在创作页生成并进入拼豆');
    return;
  }
  if (entering) myToast(RESUMING);
  await connect({ isBeading: true, proceed: openProjectorControlPage });
}

/**
 * Lets a creative mode go on once a box is connected; where no code can be read it goes on without one. A second,
 * impatient press takes the first one's place.
 */
const connectProjector = (proceed: () => void): Promise<void> => connect({ isBeading: false, proceed });

async function connect(asker: Waiting): Promise<void> {
  waiting = asker;
  // A box that is off takes seconds to be given up. Each impatient press would open a scanner of its own.
  if (entering) return;
  entering = true;
  const resumed = await resumeConnection();
  entering = false;
  if (!waiting) return;
  const { isBeading, proceed } = waiting;
  if (resumed || !(isBeading || window.ActivatorBridge)) {
    stopWaiting();
    proceed();
    return;
  }
  if (isBeading && isKnown(readConnection())) {
    forgetConnection();
    myToast('上次连接已失效，请扫码连接');
  }
  scan();
}

const BASE = 'https?://[\\d.]+:\\d+';

/** The addresses stand in the code unescaped, so it isn't taken apart as an address itself. */
function readCode(code: string) {
  const find = (name: string, form: string) => new RegExp(`${name}=(${form})`).exec(code)?.[1] ?? '';
  return {
    notifyUrl: find('notify', BASE),
    frameUrl: find('frame', BASE),
    token: find('token', '[\\da-fA-F]+'),
  };
}

async function onCodeRead(raw: string): Promise<void> {
  const code = String(raw ?? '');
  const { notifyUrl, frameUrl, token } = readCode(code);
  if (!notifyUrl || !frameUrl) {
    if (code.startsWith('zq://activate')) myToast('投影码缺少连接地址，请确认投影端已连上 WiFi');
    else if (waiting?.isBeading) myToast(CONNECTION_FAILED);
    else myToast('这不是投影仪连接码，请扫投影仪开机后显示的二维码');
    stopWaiting();
    return;
  }
  storeToken(token);
  initProjection(notifyUrl, frameUrl);

  const general = !waiting?.isBeading;
  if (general) myToast('正在连接投影仪…');
  const connected = await activate(SCAN_TIMEOUT_MS);
  const asker = waiting;
  stopWaiting();
  if (connected) {
    asker?.proceed();
    if (general) myToast(`投影仪已连接：${notifyUrl.split('://')[1]}，进入拼豆同屏即可投屏`);
    return;
  }
  if (asker || general) myToast(CONNECTION_FAILED);
}

function onScanCancelled(): void {
  if (waiting) myToast('已取消扫码');
  stopWaiting();
}

export function startProjectorGates(): void {
  services.projectBeading = projectBeading;
  services.connectProjector = connectProjector;
  services.stopWaitingForProjector = stopWaiting;
  answerNative('__onReconnectScan', (text) => void onCodeRead(text));
  answerNative('__onScanCancel', onScanCancelled);
}
