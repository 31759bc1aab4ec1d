import { byId } from '../../shell/dom.ts';
import { communityCall } from '../../shell/gateway.ts';
import { services } from '../../shell/services.ts';

const FRAMES = 120;

export interface ListTimes {
  /** Milliseconds from the press to the first cards. */
  opening: number;
  /** Milliseconds between two pictures on the screen while the list runs by: the median, and the longest but three. */
  median: number;
  slow: number;
}

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

/** Opens the library and lets it run by, as after a quick flick of the thumb. */
export async function measure(): Promise<ListTimes> {
  // The app has started by then, and others have asked for the list before.
  await communityCall('list');
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const started = performance.now();
  services.openCommunity?.();
  const fall = byId('cmlFall', HTMLElement);
  while (!fall.childElementCount) await nextFrame();
  const opening = performance.now() - started;

  const times: number[] = [];
  let before = await nextFrame();
  for (let frame = 0; frame < FRAMES; frame++) {
    byId('cmlScroll', HTMLElement).scrollTop += 60;
    const now = await nextFrame();
    times.push(now - before);
    before = now;
  }
  times.sort((one, other) => one - other);
  return { opening, median: times[FRAMES / 2], slow: times[FRAMES - 4] };
}
