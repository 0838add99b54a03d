import { stylePictures } from '../composition/styleUrls';
import { until } from './waiting';

/** Held, so that the browser keeps them at hand. */
const held = new Map<string, HTMLImageElement>();

/**
 * Resolves when every picture is there that may show now. The browser fetches those of styles when an element first
 * shows them, and those that a script puts in when it does: too late for the first frame that they are in.
 */
export async function picturesAreThere(): Promise<void> {
  for (const element of document.querySelectorAll<HTMLElement>('[style*="url("]')) {
    hold(element.getAttribute('style') ?? '', document.baseURI);
  }
  const pictures = [...document.images, ...held.values()];
  for (const picture of pictures) if (picture.loading === 'lazy') picture.loading = 'eager';
  await until(() => pictures.every(({ complete }) => complete));
}

/** What is wrong with pictures of the page: a film would show the browser's sign for them. */
export function pictureProblem(): string | undefined {
  const broken = [...document.images].filter(
    (picture) =>
      picture.complete &&
      picture.currentSrc &&
      !picture.naturalWidth &&
      // Pages hide a picture that did not come.
      getComputedStyle(picture).display !== 'none',
  );
  if (broken.length === 0) return undefined;
  return `The page shows pictures that are missing, damaged or of an unknown kind: ${fileNames(broken)}`;
}

/** The names of the files that elements show, each once. */
export function fileNames(elements: { currentSrc: string }[]): string {
  return [...new Set(elements.map(({ currentSrc }) => fileName(currentSrc)))].join(', ');
}

function fileName(address: string): string {
  // Enough to find it in the page.
  if (address.startsWith('data:')) return `${address.slice(0, 60)}…`;
  const name = address.slice(address.lastIndexOf('/') + 1);
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** Fetches the pictures of all style sheets, also of rules that apply to nothing yet. */
export function holdStylePictures(): void {
  for (const sheet of document.styleSheets) {
    for (const { cssText } of rulesOf(sheet)) hold(cssText, sheet.href ?? document.baseURI);
  }
}

function rulesOf(sheet: CSSStyleSheet): Iterable<CSSRule> {
  try {
    return sheet.cssRules;
  } catch {
    // A sheet that was not found, or not let in, stands in the list all the same.
    return [];
  }
}

function hold(css: string, base: string): void {
  for (const address of stylePictures(css)) {
    // "#…" is a part of the page itself.
    if (address.startsWith('#') || !URL.canParse(address, base)) continue;
    const { href } = new URL(address, base);
    if (held.has(href)) continue;
    const picture = new Image();
    picture.src = href;
    held.set(href, picture);
  }
}
