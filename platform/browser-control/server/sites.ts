/** By what the user knows a site: its host, and the port where it has one of its own. Nothing for other addresses. */
export function siteOf(address: string): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url.host.replace(/^www\./, '') : undefined;
}

/** The tab shows a page that the caller may neither read nor touch. He learns what to ask the user for. */
export class SiteRefused extends Error {
  constructor(site: string | undefined) {
    super(
      site
        ? `The tab shows ${site}, which the user has not allowed in this project. To ask him, open a page of ${site} with navigate.`
        : 'The tab shows no web page. Open one with navigate.',
    );
  }
}
