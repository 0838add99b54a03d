/** The path with "/" between its parts, as addresses and records hold it on every system. */
export function toSlashes(path: string): string {
  return path.replaceAll('\\', '/');
}

/** The last part of a path of any system: "a.png" of "C:\films\a.png". */
export function baseNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

/** An address as people read it. A "%" that stands for itself, as in "50%off.png", leaves it as it is written. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

/** What the file of an address is called, as people read it. */
export function nameOfAddress(address: string): string {
  return decodeAddress(baseNameOf(address.replace(/[?#].*$/, '')));
}

/** The path that a "file:///C:/film.mp4" means; a path stays one. Nothing for an address that cannot be read. */
export function toLocalPath(address: string): string | undefined {
  if (!address.startsWith('file://')) return address;
  try {
    return decodeURIComponent(address.slice('file://'.length)).replace(/^\/(?=[a-z]:\/)/i, '');
  } catch {
    return undefined;
  }
}

/** The path that an address in a text means on this machine; nothing for one of the web. */
export function localPathOf(address: string): string | undefined {
  const path = address.startsWith('file://') ? toLocalPath(address) : decodeAddress(address);
  // One letter before the colon is a drive.
  return path && !/^[a-z][a-z0-9+.-]+:/i.test(path) ? path : undefined;
}

/**
 * A name without what Windows cannot have: it drops dots and blanks at the end, and takes some words for devices,
 * whatever their ending. Signs such as ":" are the caller's business.
 */
export function fitForWindows(name: string): string {
  return name.replace(/[. ]+$/, '').replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$1_');
}

/** In bytes. Systems take 255; an ending and a number come after it. */
const LONGEST_NAME = 220;

/**
 * A text for use in the name of a file: signs that some system refuses become "_", line breaks a blank. It has at most
 * `longest` characters and so many bytes as every system takes, with no character cut in two.
 */
export function toNamePart(text: string, longest = LONGEST_NAME): string {
  const plain = text
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/\p{Cc}/gu, '')
    .replace(/[\\/:*?"<>|]/g, '_');
  const letters = [...plain].slice(0, longest);
  while (new TextEncoder().encode(letters.join('')).length > LONGEST_NAME) letters.pop();
  return letters.join('').trim();
}
