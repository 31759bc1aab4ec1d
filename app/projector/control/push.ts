const SPACING_MS = 80;
const NEXT_PUSH_MS = 40;
/** The table must not keep an old colour, yet a box in trouble needs its rest. */
const SEND_AGAIN_MS = 2000;

interface PushRoad {
  /** Whether there is a box to send to; without one nothing is sent and nothing waits. */
  isOpen(): boolean;
  /** Whether the frames are still those wanted. Later ones, of another page, must not be followed by a lost one. */
  isWanted(): boolean;
  /** The frame as it is now, or a solid one, as base-64 text of a JPEG. */
  encode(solid: boolean): Promise<string>;
  /** Whether the box has taken the frame. Rejects when it gives no answer. */
  post(frame: string): Promise<boolean>;
  /** Whether the box has taken the frame that was just sent. */
  onSent(taken: boolean): void;
}

/**
 * Sends frames one at a time. The box takes a while to decode each, so changes that come meanwhile are not queued:
 * one push waits, and takes the newest frame when its turn comes.
 */
export function createFramePush({ isOpen, isWanted, encode, post, onSent }: PushRoad) {
  let isPushing = false;
  let isPushPending = false;
  let pushTimer: ReturnType<typeof setTimeout> | undefined;
  let lastPushTime = Number.NEGATIVE_INFINITY;
  let sendAgain: ReturnType<typeof setTimeout> | undefined;
  let flight: Promise<boolean> = Promise.resolve(true);

  function pushFrame(force: boolean): void {
    if (isPushing) {
      isPushPending = true;
    } else if (!force && (isPushPending || performance.now() - lastPushTime < SPACING_MS)) {
      isPushPending = true;
      scheduleNextPush();
    } else if (isOpen()) {
      flight = sendNow(false);
    }
  }

  async function sendNow(solid: boolean): Promise<boolean> {
    isPushing = true;
    clearTimeout(sendAgain);
    lastPushTime = performance.now();
    const taken = await deliver(solid);
    isPushing = false;
    if (!taken && !solid) sendAgain = setTimeout(() => isWanted() && pushFrame(false), SEND_AGAIN_MS);
    scheduleNextPush();
    onSent(taken);
    return taken;
  }

  async function deliver(solid: boolean): Promise<boolean> {
    try {
      return await post(await encode(solid));
    } catch (error) {
      console.warn('[projector] 推帧失败', error);
      return false;
    }
  }

  function scheduleNextPush(): void {
    pushTimer ??= setTimeout(() => {
      pushTimer = undefined;
      if (!isPushPending) return;
      isPushPending = false;
      pushFrame(true);
    }, NEXT_PUSH_MS);
  }

  /** Forgets the push that waits, for a newer one that won't. */
  function clearPending(): void {
    isPushPending = false;
    clearTimeout(sendAgain);
    clearTimeout(pushTimer);
    pushTimer = undefined;
  }

  /**
   * Sends the frame as it is now, or a solid one that clears the table, after the one on its way so that it is the last
   * to arrive. Null when a newer frame has taken its place meanwhile.
   */
  async function pushLast(solid: boolean): Promise<boolean | null> {
    clearPending();
    while (isPushing) await flight;
    if (isPushPending || !isOpen()) return null;
    flight = sendNow(solid);
    return flight;
  }

  return { pushFrame, clearPending, pushLast };
}
