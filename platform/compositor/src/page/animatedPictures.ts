import { showsAt, spanOnFilm } from '../composition/times';
import { AnimatedPicture } from './AnimatedPicture';
import { documentReader } from './clips';

const MARK = 'data-film-animation';

interface Source {
  address: string;
  opened: Promise<AnimatedPicture | undefined>;
}

const sources = new WeakMap<HTMLImageElement, Source>();
const sheet = new CSSStyleSheet();
let rules = '';

/**
 * Shows in each `img` with an animation the picture of the film's time: the browser's own pace depends on when it
 * draws. The element keeps its source, which the page may read or change.
 */
export async function seekAnimatedPictures(time: number): Promise<void> {
  const found = await Promise.all([...document.images].map((image) => ruleFor(image, time)));
  const wanted = found.join('');
  if (wanted === rules) return;
  if (!rules) document.adoptedStyleSheets.push(sheet);
  rules = wanted;
  sheet.replaceSync(rules);
}

async function ruleFor(image: HTMLImageElement, time: number): Promise<string> {
  const address = image.currentSrc;
  if (!address) return '';
  let source = sources.get(image);
  if (source?.address !== address) {
    source = { address, opened: AnimatedPicture.open(address) };
    sources.set(image, source);
  }
  const animation = await source.opened;
  const span = spanOnFilm(image, documentReader);
  if (!animation || !showsAt(time, span)) return '';
  const picture = await animation.at(time - span.start);
  image.setAttribute(MARK, animation.id);
  // A `srcset` may name files of more points than the picture is meant to take.
  const density = picture.naturalWidth / image.naturalWidth;
  return `[${MARK}="${animation.id}"] { content: image-set(url("${picture.src}") ${density}x) !important; }`;
}
