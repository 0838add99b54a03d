/** The path with "/" between its parts, as addresses and records hold it on every system. */
export function toSlashes(path: string): string {
  return path.replaceAll('\\', '/');
}

/** The last part of a path of any system: "a.png" of "C:\films\a.png". */
export function baseNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}
