const DOUBLE_TAP_MS = 350;
let lastTap = Number.NEGATIVE_INFINITY;

/** For what counts each time: the second half of a double tap is ignored, also on what has moved under the finger. */
export const firstTap = (press: () => void) => (): void => {
  const now = performance.now();
  if (now - lastTap < DOUBLE_TAP_MS) return;
  lastTap = now;
  press();
};
