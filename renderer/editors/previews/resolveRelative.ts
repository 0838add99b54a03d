/** What an address in a document means that lies in `folder`: "../a.png" in "x/y" is "x/a.png". */
export function resolveRelative(folder: string, address: string): string {
  if (address.startsWith('/')) return address.slice(1);
  const segments = folder.split('/').filter(Boolean);
  for (const segment of address.split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '.') segments.push(segment);
  }
  return segments.join('/');
}
