/** Every link in a text. It ends where a character stands that links don't have, such as a space or a Chinese one. */
export function linksIn(text: string): string[] {
  const links = text.match(/https?:\/\/[\w\-.~:/?#@!$&*+;=%()]+/g) ?? [];
  return links.map((link) => link.replace(/;+$/, ''));
}

/** Whether a link leads to one of these hosts, or to a part of one. */
export function leadsTo(hosts: readonly string[], link: string): boolean {
  const host = hostOf(link);
  return hosts.some((known) => host === known || host.endsWith(`.${known}`));
}

function hostOf(link: string): string {
  try {
    return new URL(link).hostname;
  } catch {
    return '';
  }
}
