/** Where the app's remote files and its gateway lie: set when the app is built, else played by the local server. */
const CLOUD: string = import.meta.env.VITE_CLOUD ?? '/api';

export const GATEWAY = CLOUD && `${CLOUD}/gateway`;
export const BANNERS_FILE = `${CLOUD}/files/banners.json`;
export const GUIDE_FILE = `${CLOUD}/files/guide.json`;

/** Whom people write to, and where the two documents are published: set like the cloud's address. */
export const CONTACT: string = import.meta.env.VITE_CONTACT ?? 'hello@muvo.example';
export const PRIVACY_PAGE: string = import.meta.env.VITE_PRIVACY_PAGE ?? 'https://muvo.example/privacy';
export const TERMS_PAGE: string = import.meta.env.VITE_TERMS_PAGE ?? 'https://muvo.example/terms';
