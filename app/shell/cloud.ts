/** Where the app's remote files and its gateway lie: set when the app is built, else played by the local server. */
const CLOUD: string = import.meta.env.VITE_CLOUD ?? '/api';

export const GATEWAY = CLOUD && `${CLOUD}/gateway`;
export const BANNERS_FILE = `${CLOUD}/files/banners.json`;
export const GUIDE_FILE = `${CLOUD}/files/guide.json`;
