import purifier from 'dompurify';
import { toPictureUrl, toWebUrl } from './entryTexts';

const TEXT_TAGS =
  'a abbr b bdi bdo blockquote br caption center cite code col colgroup dd del details dfn div dl dt em figcaption figure h1 h2 h3 h4 h5 h6 hr i img ins kbd li mark ol p picture pre q rp rt ruby s samp section small span strong sub summary sup table tbody td tfoot th thead time tr u ul var wbr';
/** None that reaches beyond the text: a style could lay it over the window, an id take the place of another. */
const TEXT_ATTRIBUTES =
  'alt colspan datetime dir height href lang open reversed rowspan src start title type value width';

const AS_TEXT = {
  ALLOWED_TAGS: TEXT_TAGS.split(' '),
  ALLOWED_ATTR: TEXT_ATTRIBUTES.split(' '),
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  RETURN_DOM_FRAGMENT: true as const,
};

/** The text of an article as it may be shown: whoever wrote it is a stranger. Its addresses count from `url`. */
export function cleanArticle(html: string, url: string): DocumentFragment {
  const article = purifier.sanitize(html, AS_TEXT) ?? new DocumentFragment();
  for (const link of article.querySelectorAll('a')) {
    const address = toWebUrl(link.getAttribute('href'), url);
    link.removeAttribute('href');
    if (address)
      Object.assign(link, {
        href: address,
        title: link.title || address,
        target: '_blank',
        rel: 'noreferrer',
      });
  }
  for (const picture of article.querySelectorAll('img')) {
    const address = toPictureUrl(picture, url) ?? embeddedPicture(picture);
    // Until it stands on the page it has not begun to load.
    Object.assign(picture, { loading: 'lazy', decoding: 'async', referrerPolicy: 'no-referrer' });
    // A broken one has nothing to say.
    picture.addEventListener('error', () => picture.remove(), { once: true });
    if (address) picture.src = address;
    else picture.remove();
  }
  return article;
}

function embeddedPicture(picture: HTMLImageElement): string | undefined {
  const address = picture.getAttribute('src') ?? '';
  return /^data:image\//i.test(address) ? address : undefined;
}

/** Some feeds have plain text, in which a "<" is only that. */
export function looksLikeHtml(text: string): boolean {
  const tag = text.search(/<[a-z]/i);
  return tag >= 0 && text.includes('>', tag);
}
