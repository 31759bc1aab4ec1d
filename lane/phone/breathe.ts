/** Lets the page draw and hear its user before long work goes on: a phone's pages may all share one thread. */
export const breathe = (): Promise<void> => new Promise((goOn) => setTimeout(goOn));
