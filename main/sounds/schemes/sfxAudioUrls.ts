// Addresses under which the windows play local sounds.

/** "sfxlib://<id>" for a sound of the user's own. */
export function buildSfxlibUrl(entryId: string): string {
  return `sfxlib://${encodeURIComponent(entryId)}`;
}

export function parseSfxlibUrl(url: string): string | undefined {
  const [, id] = /^sfxlib:\/\/([^/?#]+)/.exec(url) ?? [];
  try {
    return id && decodeURIComponent(id);
  } catch {
    return undefined;
  }
}

/** "jianying-cache://local/<path>" for a file in the cache of an editing program, its path in base64url. */
export function buildJianyingCacheUrl(path: string): string {
  return `jianying-cache://local/${Buffer.from(path).toString('base64url')}`;
}

export function parseJianyingCacheUrl(url: string): string | undefined {
  const [, path] = /^jianying-cache:\/\/local\/([\w-]+)=*(?:[?#]|$)/.exec(url) ?? [];
  return path && Buffer.from(path, 'base64url').toString();
}
