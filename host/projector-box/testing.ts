import { ProjectorBox } from './box.ts';

/** For tests: a box without ports, and a `fetch` that reaches nothing else. Both live by the test's clock. */
export function boxNearby() {
  const bases = { notifyUrl: 'http://10.0.0.9:8080', frameUrl: 'http://10.0.0.9:8081' };
  const box = new ProjectorBox(bases.notifyUrl, bases.frameUrl);
  const reach = (url: string, init: RequestInit = {}): Promise<Response> => {
    const port = url.startsWith(bases.notifyUrl) ? box.notifyPort : box.framePort;
    return new Promise((resolve, reject) => {
      init.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      Promise.resolve(port.request(url, init)).then(resolve, reject);
    });
  };
  return { box, reach, connection: { ...bases, token: box.token } };
}
