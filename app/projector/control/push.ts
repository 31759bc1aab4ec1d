const SPACING_MS = 80;
const NEXT_PUSH_MS = 40;

interface PushRoad {
  /** Whether there is a box to send to; without one nothing is sent and nothing waits. */
  isOpen(): boolean;
  /** The frame as it is now, or a solid one, as base-64 text of a JPEG. */
  encode(solid: boolean): Promise<string>;
  /** Whether the box has taken the frame. Rejects when it gives no answer. */
  post(frame: string): Promise<boolean>;
  /** The box has shown the first frame. */
  onFirstFrame(): void;
}

/**
 * Sends frames one at a time. The box takes a while to decode each, so changes that come meanwhile are not queued:
 * one push waits, and takes the newest frame when its turn comes.
 */
export function createFramePush({ isOpen, encode, post, onFirstFrame }: PushRoad) {
  let _pushBusy = false;
  let _pushPending = false;
  let _pushTimer: ReturnType<typeof setTimeout> | undefined;
  let _lastPushTime = Number.NEGATIVE_INFINITY;
  let _pushedOnce = false;
  let flight: Promise<boolean> = Promise.resolve(true);

  function pushFrame(force: boolean): void {
    if (_pushBusy) {
      _pushPending = true;
    } else if (!force && (_pushPending || performance.now() - _lastPushTime < SPACING_MS)) {
      _pushPending = true;
      _scheduleNextPush();
    } else if (isOpen()) {
      flight = _doPush(false);
    }
  }

  async function _doPush(solid: boolean): Promise<boolean> {
    _pushBusy = true;
    _lastPushTime = performance.now();
    try {
      const taken = await post(await encode(solid));
      if (taken && !_pushedOnce) {
        _pushedOnce = true;
        onFirstFrame();
      }
      return taken;
    } catch (error) {
      console.warn('[projector] 推帧失败', error);
      return false;
    } finally {
      _pushBusy = false;
      _scheduleNextPush();
    }
  }

  function _scheduleNextPush(): void {
    _pushTimer ??= setTimeout(() => {
      _pushTimer = undefined;
      if (!_pushPending) return;
      _pushPending = false;
      pushFrame(true);
    }, NEXT_PUSH_MS);
  }

  /** Forgets the push that waits, for a newer one that won't. */
  function _clearPushPending(): void {
    _pushPending = false;
    clearTimeout(_pushTimer);
    _pushTimer = undefined;
  }

  /**
   * Sends a frame that clears the table, after the one on its way so that it is the last to arrive.
   * Null when a newer frame has taken its place meanwhile.
   */
  async function _pushSolid(): Promise<boolean | null> {
    _clearPushPending();
    while (_pushBusy) await flight;
    if (_pushPending || !isOpen()) return null;
    flight = _doPush(true);
    return flight;
  }

  return { pushFrame, _clearPushPending, _pushSolid };
}
