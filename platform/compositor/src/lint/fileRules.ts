import { readFile } from 'node:fs/promises';
import { isMedia, mediaAddress, namedFiles, ownFile, readMedia } from '../composition/Composition';
import { isAnimated } from '../composition/isAnimated';
import { contentOf, type PageElement, readElements } from '../composition/pageElements';
import { isMovingDrawing } from '../composition/pictureKinds';
import { fromSheet, readSheets } from '../composition/readCode';
import { isWebAddress, resolveAddress } from '../composition/resolveAddress';
import { stylePictures } from '../composition/styleUrls';
import { messageOf, Problem } from '../Problem';
import { error, type Remark, warning } from './Finding';
import type { LintedPage } from './LintedPage';

type Part = Pick<LintedPage, 'workspace' | 'text' | 'elements' | 'files' | 'fetching'>;

/** Judges each element of the page and of its sub-pages, whose remarks stand at the element that holds them. */
function forEachElement(rule: (element: PageElement, part: Part) => Promise<Remark[]>) {
  const judge = async (part: Part): Promise<Remark[]> =>
    (await Promise.all(part.elements.map((element) => rule(element, part)))).flat();
  return async (page: LintedPage): Promise<Remark[]> => {
    const inside = page.subPages.map(async ({ address, host, text }) =>
      (await judge({ ...page, text, elements: readElements(text) })).map((remark) => ({
        ...remark,
        at: host.startTag,
        message: `In "${address}": ${remark.message}`,
      })),
    );
    return (await Promise.all([judge(page), ...inside])).flat();
  };
}

/** Finds the files that a render would fail on: missing, damaged, or not to be had from the web. */
const findsFiles = forEachElement(async (element, { text, elements, files, fetching }) => {
  const { startTag } = element;
  const judge = async (address: string, look: Promise<unknown>): Promise<Remark[]> => {
    try {
      await look;
      return [];
    } catch (reason) {
      // Not about this file: the program that looks into it is missing here.
      if (reason instanceof Problem) return [];
      if (fetching.aborted && isWebAddress(address)) {
        const advice = 'put the file into the workspace, or every film waits for it.';
        return [warning('address-slow', startTag, `"${address}" comes slowly: ${advice}`)];
      }
      return [error('file-unusable', startTag, `"${address}" cannot be used: ${messageOf(reason)}.`)];
    }
  };
  const media = isMedia(element) ? mediaAddress(element, elements) : '';
  const remarks = await Promise.all([
    ...(media ? [judge(media, files.media(media))] : []),
    ...namedFiles(element, text).map((address) => judge(address, files.pictureOrScript(address))),
  ]);
  return remarks.flat();
});

/** Only in an `img` do animated pictures follow the film, and moving drawings only within the page. */
const hasAnimationsInTime = forEachElement(async (element, { workspace, text }) => {
  const { tag, attributes, startTag } = element;
  const sheets = await readSheets(workspace, element, text);
  // Scripts put styles together too.
  const ownStyle = tag === 'script' ? contentOf(element, text) : (attributes.style ?? '');
  // Where each is named, if not by the element itself.
  const named = new Map([ownFile(element), ...stylePictures(ownStyle)].map((address) => [address, '']));
  for (const sheet of sheets) {
    for (const address of stylePictures(sheet.css)) {
      named.set(fromSheet(sheet, address), sheet.address && ` in "${sheet.address}"`);
    }
  }
  const remarks = [...named].map(async ([address, where]) => {
    const place = resolveAddress(workspace, address);
    if (place.kind !== 'file') return [];
    const remark = (what: string) => [
      error('animation-out-of-time', startTag, `"${address}"${where} ${what}.`),
    ];
    const isImage = tag === 'img' && address === ownFile(element);
    if (!isImage && (await isAnimated(place.file))) {
      return remark('is animated, and follows the film only in an img element: show it in one instead');
    }
    if (/\.svg$/i.test(place.file) && isMovingDrawing(await readFile(place.file, 'utf8'))) {
      return remark(
        'moves by itself, which a film cannot follow in a file: write its svg element into the page instead',
      );
    }
    return [];
  });
  return (await Promise.all(remarks)).flat();
});

/** Shorter than this, nobody notices that the last picture stands. */
const STILL_SECONDS = 0.5;

/** A video that ends before its shot stands still until the next one. */
const lastsAsLongAsItsShot = forEachElement(async (element, { elements, files }) => {
  const [media] = element.tag === 'video' ? readMedia(element, elements) : [];
  if (!media || media.loop || media.span.end === undefined) return [];
  const { facts } = await files.media(media.address).catch(() => ({ facts: undefined }));
  // Pictures tell no duration.
  if (!facts?.video || !facts.duration) return [];
  const missing = media.span.end - media.span.start - (facts.duration - media.sourceStart);
  if (missing < STILL_SECONDS - 0.001) return [];
  const advice = 'Shorten the shot, show something else there, or give the video the attribute loop.';
  const message = `"${media.address}" ends ${missing.toFixed(1)} s before its shot, and stands still. ${advice}`;
  return [warning('video-too-short', element.startTag, message)];
});

export const fileRules = [findsFiles, hasAnimationsInTime, lastsAsLongAsItsShot];
