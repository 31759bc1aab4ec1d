/** The links under which one picture of a note can be had, best first. */
export type PictureLinks = string[];

const MOST_PICTURES = 20;

/**
 * The pictures of a note's page. Pages differ, and change: first its own list is looked for, then what the page tells
 * other sites of itself, then what it shows.
 */
export function picturesIn(page: string, pictureHost: string): PictureLinks[] {
  for (const find of [inPictureList, inMetaTags, inImageTags]) {
    const pictures = merged(find(page, pictureHost), pictureHost);
    if (pictures.length > 0) return pictures.slice(0, MOST_PICTURES);
  }
  return [];
}

/** A page names a picture several times, in several sizes. */
function merged(found: PictureLinks[], pictureHost: string): PictureLinks[] {
  const pictures: { id: string | undefined; links: PictureLinks }[] = [];
  for (const all of found) {
    // Whatever else a page names, such as a file of the phone, is not the note's.
    const links = ranked(
      all.filter((link) => /^https?:\/\//i.test(link)),
      pictureHost,
    );
    if (links.length === 0) continue;
    const id = links.map(pictureId).find(Boolean);
    const known = pictures.find((picture) => id && picture.id === id);
    if (known) known.links = ranked([...known.links, ...links], pictureHost);
    else if (!pictures.some((picture) => picture.links[0] === links[0])) pictures.push({ id, links });
  }
  return pictures.map(({ links }) => links);
}

const pictureId = (link: string): string | undefined => /1040g[a-z0-9]{20,}/i.exec(link)?.[0];

/** Each link once: those that give a plain JPEG first, then the originals, then what is cut to some size. */
function ranked(links: PictureLinks, pictureHost: string): PictureLinks {
  const rank = (link: string) =>
    !link.includes(`${pictureHost}/`) ? 2 : link.includes('?imageView2') ? 0 : 1;
  return [...new Set(links)].sort((a, b) => rank(a) - rank(b));
}

/** Only the note's own pictures count, not those of its comments. */
function inPictureList(page: string, pictureHost: string): PictureLinks[] {
  const list = bracketed(page, '"imageList"') ?? '';
  const comments = list.indexOf('"comments"');
  return (comments > 0 ? list.slice(0, comments) : list)
    .split(/\}\s*,\s*\{/)
    .map((entry) => [...pageLinks(entry), ...fileLinks(entry, pictureHost)]);
}

/** What stands between the first square bracket after a word and the one that closes it. */
function bracketed(text: string, key: string): string | null {
  const at = text.indexOf(key);
  const start = text.indexOf('[', at) + 1;
  if (at < 0 || start === 0) return null;
  let depth = 0;
  for (let end = start; end < text.length; end++) {
    if (text[end] === '[') depth++;
    else if (text[end] === ']' && depth-- === 0) return text.slice(start, end);
  }
  return null;
}

const LINK_FIELD = /"(?:url|urlDefault|urlPre)"\s*:\s*"([^"]+)"/g;

/** The links of one entry; of each picture the first. */
function pageLinks(entry: string): string[] {
  const seen = new Set<string>();
  return [...entry.matchAll(LINK_FIELD)]
    .map(([, link]) => unescaped(link))
    .filter((link) => {
      const id = pictureId(link);
      if (!id) return true;
      const isFirst = !seen.has(id);
      seen.add(id);
      return isFirst;
    });
}

function fileLinks(entry: string, pictureHost: string): string[] {
  const id = /"fileId"\s*:\s*"([^"]+)"/.exec(entry)?.[1];
  if (!id) return [];
  const original = `https://${pictureHost}/${unescaped(id)}`;
  return [`${original}?imageView2/2/w/2880/format/jpg`, original];
}

function unescaped(link: string): string {
  return link
    .replace(/\\u002F|\\\//gi, '/')
    .replace(/\\u0026/gi, '&')
    .replace(/^\/\//, 'https://')
    .replace(/^http:\/\//, 'https://');
}

function inMetaTags(page: string): PictureLinks[] {
  const named =
    /<meta\b[^>]*(?:name|property)\s*=\s*["'](?:og|twitter):image["'][^>]*content\s*=\s*(["'])(.*?)\1/gi;
  const namedLast =
    /<meta\b[^>]*content\s*=\s*(["'])([^>]*?)\1[^>]*(?:name|property)\s*=\s*["'](?:og|twitter):image["']/gi;
  const tagged = [named, namedLast].flatMap((tag) => [...page.matchAll(tag)].map(([, , link]) => [link]));
  const ofNotes = [...page.matchAll(LINK_FIELD)]
    .map(([, link]) => link)
    .filter((link) => /^https?:/.test(link) && link.includes('notes'));
  return [...tagged, ...ofNotes.map((link) => [unescaped(link)])];
}

function inImageTags(page: string): PictureLinks[] {
  return [...page.matchAll(/<img\b[^>]*\ssrc\s*=\s*["'](https?:\/\/[^"']+)["']/gi)]
    .map(([, link]) => [link])
    .filter(([link]) => !/avatar|icon|logo/i.test(link));
}

/** The note's title without the app's name behind it; empty when there is none. */
export function titleOf(page: string): string {
  const title = (/<title[^>]*>(.*?)<\/title>/is.exec(page)?.[1] ?? '')
    .replaceAll('&amp;', '&')
    .replace(/\s*[-–—_|·]\s*小红书\s*$/, '')
    .trim();
  return title === '小红书' ? '' : title;
}
