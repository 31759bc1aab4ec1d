/** How long a file of the phone may take. */
const TIMEOUT_MS = 120_000;
const REMOTE = /^(https?|blob|data|wss?):/i;

/** The folder of the lane's files: that of its own script, or beside the page when the shell has put the script there. */
export function laneFolder(page: Window & typeof globalThis): string {
  const script = page.document.currentScript;
  const own = script instanceof page.HTMLScriptElement ? script.src : '';
  return own ? own.slice(0, own.lastIndexOf('/') + 1) : new URL('lane/', page.document.baseURI).href;
}

/**
 * Browsers refuse to fetch a page's own files when it was opened from some. From here on every part of the page, the
 * model runtime among them, gets such files by a plain request.
 */
export function routeAssets(page: Window & typeof globalThis): void {
  const remote = page.fetch?.bind(page);
  page.fetch = async (input: RequestInfo | URL, init?: RequestInit) => {
    const address = input instanceof page.Request ? input.url : String(input);
    if (!REMOTE.test(address)) return readLocal(page, address);
    if (!remote) throw new Error(`fetch 不可用 ${address}`);
    return remote(input, init);
  };
}

function readLocal(page: Window & typeof globalThis, address: string): Promise<Response> {
  const resolved = resolve(page, address);
  return new Promise((done, fail) => {
    const request = new page.XMLHttpRequest();
    request.open('GET', resolved);
    request.responseType = 'arraybuffer';
    request.timeout = TIMEOUT_MS;
    request.onerror = () => fail(new Error(`本地资源加载失败(XHR) ${resolved}`));
    request.ontimeout = () => fail(new Error(`本地资源加载超时(XHR) ${resolved}`));
    request.onload = () => {
      const headers = { 'Content-Type': typeOf(resolved) };
      // Files of the phone itself come without a status, which a response can't have.
      done(new page.Response(request.response, { status: request.status || 200, headers }));
    };
    request.send();
  });
}

/** Browsers run a module, such as the runtime's, only when it says that it is one, and compile it while it comes. */
const TYPES: Record<string, string> = {
  js: 'text/javascript',
  mjs: 'text/javascript',
  wasm: 'application/wasm',
};

const typeOf = (address: string): string =>
  TYPES[/\.(\w+)(\?|$)/.exec(address)?.[1] ?? ''] ?? 'application/octet-stream';

function resolve(page: Window, address: string): string {
  try {
    return new URL(address, page.document.baseURI).href;
  } catch {
    return address;
  }
}

export async function fetchBytes(address: string): Promise<Uint8Array> {
  return new Uint8Array(await (await fetchFile(address)).arrayBuffer());
}

export const fetchText = async (address: string): Promise<string> => (await fetchFile(address)).text();

async function fetchFile(address: string): Promise<Response> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`本地资源加载失败 ${address}: ${response.status}`);
  return response;
}

/** Runs a script as the page's own. */
export function loadScript(page: Window, address: string): Promise<void> {
  return new Promise((done, fail) => {
    const script = page.document.createElement('script');
    script.src = address;
    script.onload = () => done();
    script.onerror = () => fail(new Error(`脚本加载失败 ${address}`));
    page.document.head.append(script);
  });
}
