import { t } from '../../language';
import { heldAddressOf, useWebMediaHosts } from '../../widgets';
import { documentImageUrl } from './documentImages';

const HEIGHT = 44;
/** Of a letter; those of Chinese are twice as wide. */
const LETTER = 7.5;
const LONGEST_CAPTION = 40;
const HELD = /^data:image\/svg\+xml,[^#]*#(https?:.*)$/;

/**
 * As `documentImageUrl`; in place of a picture of the web whose host is not allowed, a small one names that host, and
 * the picture's caption in `content`.
 */
export function drawnImageUrl(address: string, folder?: string, content = ''): string {
  const url = documentImageUrl(address, folder);
  const held = heldAddressOf(url);
  if (!held) return url;
  const words = [captionOf(address, content), new URL(held).host].filter(Boolean).join(' · ');
  return `data:image/svg+xml,${encodeURIComponent(drawWords(words))}#${held}`;
}

function captionOf(address: string, content: string): string {
  const end = content.indexOf(`](${address}`);
  const start = end < 0 ? -1 : content.lastIndexOf('![', end);
  return start < 0 ? '' : content.slice(start + 2, end).slice(0, LONGEST_CAPTION);
}

function drawWords(words: string): string {
  const letters = words.length + (words.match(/[^\u0000-\u02ff]/g)?.length ?? 0);
  const [width, height] = [Math.round(54 + letters * LETTER), HEIGHT];
  const escaped = words.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  const globe = '<circle cx="22" cy="22" r="7"/><path d="M15 22h14M22 15c-5 5-5 9 0 14M22 15c5 5 5 9 0 14"/>';
  // Greys that can be read on the pages of both themes.
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">`,
    `<rect x=".5" y=".5" width="${width - 1}" height="${height - 1}" rx="6" fill="none" stroke="#8d94a5" stroke-opacity=".5"/>`,
    `<g fill="none" stroke="#80879a" stroke-width="1.3">${globe}</g>`,
    `<text x="40" y="27" fill="#80879a" font-family="system-ui, sans-serif" font-size="13">${escaped}</text></svg>`,
  ].join('');
}

const heldIn = (picture: Element) => HELD.exec(picture.getAttribute('src') ?? '')?.[1];

/**
 * One press on such a picture loads all of the document; they also come when their hosts are allowed elsewhere. Answers
 * how to stop, without which the document would stay in memory.
 */
export function loadHeldPictures(root: HTMLElement, folder?: string, content?: string): () => void {
  const pictures = () => [...root.querySelectorAll('img')].filter(heldIn);
  const press = (event: Event) => {
    if (!(event.target instanceof HTMLImageElement) || !heldIn(event.target)) return;
    event.preventDefault();
    event.stopPropagation();
    void useWebMediaHosts.getState().allow(pictures().map((picture) => heldIn(picture)!));
  };
  root.addEventListener('click', press, { capture: true });
  root.addEventListener('pointerover', ({ target }) => {
    if (!(target instanceof HTMLImageElement)) return;
    const held = heldIn(target);
    if (held) target.title = t('webMedia.load', { host: new URL(held).host });
  });
  return useWebMediaHosts.subscribe(() => {
    for (const picture of pictures()) {
      picture.src = drawnImageUrl(heldIn(picture)!, folder, content);
      if (!heldIn(picture)) picture.removeAttribute('title');
    }
  });
}
