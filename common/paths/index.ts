/** The path with "/" between its parts, as addresses and records hold it on every system. */
export function toSlashes(path: string): string {
  return path.replaceAll('\\', '/');
}

/** The last part of a path of any system: "a.png" of "C:\films\a.png". */
export function baseNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

/**
 * A name without what Windows cannot have: it drops dots and blanks at the end, and takes some words for devices,
 * whatever their ending. Signs such as ":" are the caller's business.
 */
export function fitForWindows(name: string): string {
  return name.replace(/[. ]+$/, '').replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$1_');
}
