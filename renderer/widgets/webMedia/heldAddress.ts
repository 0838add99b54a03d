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
  return /^https?:$/.test(address.protocol) && !isOwnAddress(address) ? address : undefined;
}

/** Of this page, or of the server beside it that hands out local files. Other servers of this machine are strangers, too. */
function isOwnAddress({ origin, protocol, hostname, pathname, searchParams }: URL): boolean {
  const page = globalThis.location;
  if (!page) return false;
  if (origin === page.origin) return true;
  const isBeside = protocol === page.protocol && hostname === page.hostname;
  return isBeside && pathname === '/' && searchParams.has('path');
}
