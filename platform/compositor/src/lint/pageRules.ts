/*
 * Turns an already read page into remarks on its markup. A rule is a plain function of the page
 * that keeps nothing between calls and returns an empty list when it has no complaint, so callers
 * can run the rules in whatever order and join the results. The place of a remark is either a tag
 * or attribute span or a plain offset into the page text. Rules that need the root stay silent
 * without one, so that its absence is reported once, by hasRoot.
 */
import { filmDuration, isClip } from '../composition/Composition';
import { isWebAddress } from '../composition/resolveAddress';
import { gsapFile } from '../composition/servedPage';
import { readNumber } from '../composition/times';
import { error, type Remark, warning } from './Finding';
import { blankOut, type LintedPage } from './LintedPage';

type Rule = (page: LintedPage) => Remark[];

const hasRoot: Rule = ({ root }) =>
  root
    ? []
    : [error('root-missing', 0, 'Give the element that holds the film the attribute data-composition-id.')];

const hasLength: Rule = ({ root, elements }) =>
  !root || filmDuration(root, elements) > 0
    ? []
    : [error('length-missing', root.startTag, 'Give the root element data-duration, the length in seconds.')];

const hasSize: Rule = ({ root }) => {
  if (!root) return [];
  const { 'data-width': width, 'data-height': height } = root.attributes;
  // An absent or unreadable number counts as 0 and fails like a real 0: a width of 1920 without a
  // height gives 1920 > 0 but not 0 > 0, so the size is missing.
  const isSized = (readNumber(width) ?? 0) > 0 && (readNumber(height) ?? 0) > 0;
  return isSized
    ? []
    : [error('size-missing', root.startTag, 'Give the root element data-width and data-height in pixels.')];
};

const isUnwrapped: Rule = ({ template }) =>
  template
    ? [error('root-in-template', template.startTag, 'Remove the template element around the page.')]
    : [];

const hasSingleIds: Rule = ({ elements }) => {
  const seen = new Set<string>();
  return elements.flatMap(({ attributes: { id }, startTag }) => {
    if (!id) return [];
    // The first bearer of an id is left alone and later ones are reported: three elements with the
    // id "a" give two errors. Elements without an id, or with an empty one, were skipped above.
    if (seen.has(id))
      return [error('id-repeated', startTag, `The id "${id}" is used before: choose another one.`)];
    seen.add(id);
    return [];
  });
};

const hasClipTimes: Rule = ({ elements }) =>
  elements.filter(isClip).flatMap(({ attributes, startTag }) => {
    // Compared with undefined because 0 is a good start. When both are missing they share one
    // remark, joined by "and".
    const missing = ['data-start', 'data-duration'].filter(
      (name) => readNumber(attributes[name]) === undefined,
    );
    if (missing.length === 0) return [];
    const names = missing.join(' and ');
    return [
      error('clip-times', startTag, `Give the clip "${attributes.id}" ${names} as plain numbers of seconds.`),
    ];
  });

const hasWholeSubPages: Rule = ({ subPages }) =>
  subPages.flatMap(({ host, problem }) => (problem ? [error('sub-page', host.startTag, `${problem}.`)] : []));

const usesPlainIds: Rule = ({ elements }) =>
  elements
    .filter(({ attributes }) => attributes['data-zv-id'] !== undefined)
    .map(({ attributeSpans, startTag }) =>
      error(
        'media-id',
        attributeSpans['data-zv-id'] ?? startTag,
        'Use the attribute id in place of data-zv-id.',
      ),
    );

const hasMutedVideos: Rule = ({ elements }) =>
  elements
    .filter(({ tag, attributes }) => tag === 'video' && attributes.muted === undefined)
    .map(({ startTag }) =>
      warning('video-not-muted', startTag, 'Mute the video and put its sound into an audio element.'),
    );

const usesOwnFonts: Rule = ({ text }) =>
  [...text.matchAll(/\.\.\/fonts\//g)].map(({ index }) =>
    warning('font-path', index, 'Write "fonts/" in place of "../fonts/": the page lies at the root.'),
  );

/** Without the network a film must look the same. GSAP is answered by the program itself. */
const staysLocal: Rule = ({ text, elements, gsapFiles }) => {
  const links = elements
    .filter(({ tag, attributes }) => {
      if (tag === 'link')
        return /stylesheet|preload/i.test(attributes.rel ?? '') && isWebAddress(attributes.href ?? '');
      const { src = '' } = attributes;
      return tag === 'script' && isWebAddress(src) && !gsapFile(src, gsapFiles);
    })
    .map(({ startTag }) => startTag.start);
  // Commented-out rules must not count. The indexes found here are used as places in the page
  // text, so blanking has to keep its length.
  const styles = blankOut(text, /\/\*[\s\S]*?\*\//g);
  const rules = [
    ...styles.matchAll(
      /@import\s*(url\(\s*)?["']?(https?:)?\/\/|@font-face\s*{[^}]*url\(\s*["']?(https?:)?\/\//gi,
    ),
  ];
  return [...links, ...rules.map(({ index }) => index)].map((at) =>
    warning(
      'network',
      at,
      'Keep stylesheets, fonts and scripts in the workspace: films are made without network.',
    ),
  );
};

/** What makes a page unusable, wherever it lies. */
export const pageBasics: Rule[] = [hasRoot, hasLength];

/**
 * Asked only of projects, in addition to pageBasics; lintWorkspace sorts the findings afterwards.
 */
export const pageRules: Rule[] = [
  hasSize,
  isUnwrapped,
  hasSingleIds,
  hasClipTimes,
  hasWholeSubPages,
  usesPlainIds,
  hasMutedVideos,
  usesOwnFonts,
  staysLocal,
];
