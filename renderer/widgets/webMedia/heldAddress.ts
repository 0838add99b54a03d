/** Loads nothing, and keeps the address for whoever shows its host. */
const HELD = 'data:,#';

export const holdAddress = ({ href }: URL): string => HELD + href;

/** The web address behind a page address that loads nothing until the user allows its host. */
export function heldAddressOf(pageUrl: string | undefined): string | undefined {
  return pageUrl?.startsWith(HELD) ? pageUrl.slice(HELD.length) : undefined;
}

/** The address of a medium that lies outside this program, however it is written. */
export function findWebAddress(url: string): URL | undefined {
  // Most are ours, and a list asks for hundreds.
  if (url === '' || /^(\/[~\w]|(asset|projectfile|blob|data|sfxlib):)/.test(url)) return undefined;
  const page = globalThis.location?.href;
  if (!URL.canParse(url, page)) return undefined;
  const address = new URL(url, page);
  const isOurs = address.hostname === globalThis.location?.hostname;
  return /^https?:$/.test(address.protocol) && !isOurs ? address : undefined;
}
