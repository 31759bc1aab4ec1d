const LONGEST_STEP_MS = 12;

/**
 * For long work on the page's thread: await the returned function between small steps, and the page gets
 * its turn whenever the work has held it for a frame's time.
 */
export function createPace(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < LONGEST_STEP_MS) return;
    await nextTask();
    since = performance.now();
  };
}

/** A message, because browsers stretch timers of 0 ms to 4 ms when they follow each other. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Two frames later, when the screen shows what was drawn last. */
export function afterDrawing(action: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(action));
}
