/** An address to which a path can be appended. */
export function trimTrailingSlashes(address: string): string {
  return address.trim().replace(/\/+$/, '');
}
