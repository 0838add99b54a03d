/**
 * Collects the page's title, address, visible text and outgoing links in a plain object.
 */
export interface PageText {
  title: string;
  url: string;
  text: string;
  links: { text: string; url: string }[];
}

/** Runs in the page: what a reader sees there. */
export function readPageText(): PageText {
  const LONGEST_NAME = 80;
  const links = new Map<string, string>();
  for (const link of document.querySelectorAll<HTMLAnchorElement>('a[href]')) {
    const text = (link.innerText || link.title || link.ariaLabel || '').trim().replace(/\s+/g, ' ');
    // Fragments are cut off before comparing, so on `/a` a link to `/a#top` is left out. Of links
    // with the same address, the first with a text gives the name.
    const isElsewhere = /^https?:/.test(link.href) && link.href.split('#')[0] !== location.href.split('#')[0];
    if (text && isElsewhere && !links.has(link.href)) links.set(link.href, text.slice(0, LONGEST_NAME));
  }
  return {
    title: document.title,
    url: location.href,
    text: (document.body?.innerText ?? '').replace(/\n{3,}/g, '\n\n').trim(),
    links: Array.from(links, ([url, text]) => ({ text, url })),
  };
}
