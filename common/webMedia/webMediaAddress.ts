/** The scheme under which a page asks for media of the web that a text or a canvas names. */
export const WEB_MEDIA_SCHEME = 'webmedia';

/**
 * Whether the host of an address is in a list: "files.example.com", with its port where it is not the usual one, or
 * ".example.com" for all below it. How the rest of the address looks says nothing about what it carries.
 */
export function isHostAllowed({ host }: URL, hosts: readonly string[]): boolean {
  return hosts.some((allowed) => (allowed.startsWith('.') ? host.endsWith(allowed) : host === allowed));
}

/** Where a page finds a medium of the web: "/~webmedia/https/files.example.com/a.mp4?size=2". */
export function webMediaPageUrl({ protocol, host, pathname, search, hash }: URL): string {
  return `/~${WEB_MEDIA_SCHEME}/${protocol.slice(0, -1)}/${host}${pathname}${search}${hash}`;
}

/** The web address that a request for "webmedia://https/files.example.com/a.mp4" means. */
export function toWebAddress(request: string): URL | undefined {
  const [, protocol, rest = ''] = /^webmedia:\/\/(https?)\/(.+)$/s.exec(request) ?? [];
  const address = `${protocol}://${rest}`;
  return protocol && URL.canParse(address) ? new URL(address) : undefined;
}
