/*
 * Rewrites the HTML of a composition so that one caption group shows an effect: the group's
 * attributes and content, the pack's style element, an optional audio element and the code in the
 * timeline script. The elements are read once from the page as it came in, and each step notes its
 * change in one shared TextEdits, with positions that refer to that page. The text changes when
 * the edits are applied at the end, so no step sees what another has done. Style and sound are
 * looked up by their markers first, so that a second run replaces them instead of adding more.
 */
import type { EffectPack } from '../../../common/compositions';
import { type PageElement, readElements, TextEdits } from '../../../platform/compositor';
import { type CaptionGroup, findText, OWN_WORDS } from './captionGroups';
import {
  type EffectPackParams,
  escapeHtml,
  fillEffectPackCode,
  fillEffectPackTemplate,
} from './effectPackParams';
import { replaceEffectCode } from './effectScript';

/** Above the film's own sounds, below its music. */
const SFX_TRACK_INDEX = 15;

/** The sound that goes with an effect. */
export interface EffectSound {
  /** Relative to the composition. */
  src: string;
  durationSec: number;
}

/**
 * Shows a caption in the way of an effect pack, in place of an earlier one: again and again it gives the same page.
 * `ownWords` are kept for the next. Throws for a page that cannot be changed safely.
 */
export function putEffectOnCaption(
  html: string,
  pack: EffectPack,
  caption: CaptionGroup,
  params: EffectPackParams,
  { ownWords, sound }: { ownWords: string; sound?: EffectSound },
): { html: string; warnings: string[] } {
  const elements = readElements(html);
  // The group is found by the offset of its start tag, so the caption must have been read from
  // this very HTML; after any other edit the offsets no longer match.
  const group = elements.find(({ startTag }) => startTag.start === caption.element.startTag.start);
  if (!group?.content) {
    throw new Error(`Caption ${caption.captionId} has no closing tag: add its </div> first.`);
  }
  const { captionId } = caption;
  const { slug } = pack;
  const warnings: string[] = [];
  const edits = new TextEdits();

  const { class: classes = '', style = '' } = group.attributes;
  // What an earlier pack left is taken off before the new values are added: with the slug "neon",
  // "clip effect-pack-glow" becomes "clip effect-pack-neon". Other classes and style declarations
  // stay, and an id that the group already has is kept.
  setAttributes(edits, group, {
    ...(!group.attributes.id && { id: captionId }),
    class: [...withoutEffect(classes.split(/\s+/), 'effect-pack-'), `effect-pack-${slug}`].join(' '),
    style: [
      ...withoutEffect(style.split(';'), '--ep-color', '--ep-size'),
      `--ep-color:${params.color};--ep-size:${params.sizePx}px`,
    ].join('; '),
    [OWN_WORDS]: ownWords,
  });

  const place = findText(elements, group)?.content ?? group.content;
  const shown = fillEffectPackTemplate(pack.htmlTemplate, params.vars);
  edits.replace(place, `<div class="effect-pack-content" data-effect-pack-content="${slug}">${shown}</div>`);

  replaceStyle(edits, html, elements, slug, pack.cssTemplate.trim());
  replaceSound(edits, html, elements, group, captionId, sound);
  const code = {
    entrance: fillEffectPackCode(pack.gsapEntrance, params, caption),
    exit: fillEffectPackCode(pack.gsapExit, params, caption),
  };
  // Without a timeline the caption still gets its look and its sound; the caller learns of the
  // missing motion from a warning, not from an error.
  if (!replaceEffectCode(edits, { html, elements }, { captionId, slug }, code)) {
    warnings.push('The composition has no script with a GSAP timeline: the effect does not move.');
  }
  return { html: edits.apply(html), warnings };
}

function withoutEffect(parts: string[], ...beginnings: string[]): string[] {
  return parts
    .map((part) => part.trim())
    .filter((part) => part && !beginnings.some((beginning) => part.startsWith(beginning)));
}

function setAttributes(edits: TextEdits, element: PageElement, values: Record<string, string>): void {
  for (const [name, value] of Object.entries(values)) {
    const attribute = `${name}="${escapeHtml(value)}"`;
    const known = element.attributeSpans[name];
    if (known) edits.replace(known, attribute);
    else edits.addAttribute(element, attribute);
  }
}

/** One style element a pack, for all captions that use it. */
function replaceStyle(
  edits: TextEdits,
  html: string,
  elements: PageElement[],
  slug: string,
  css: string,
): void {
  // An empty template takes an existing style element out, since it is replaced by nothing, and
  // adds none where there was none.
  const known = elements.find(({ attributes }) => attributes['data-effect-pack-style'] === slug);
  const style = css && `<style data-effect-pack-style="${slug}">\n${css}\n</style>`;
  if (known) edits.replace(wholeOf(known, html), style);
  if (known || !style) return;
  const head = elements.find(({ tag }) => tag === 'head')?.content;
  if (head) {
    // If the closing head tag stands on its own line, the style goes to the start of that line, so
    // the tag keeps its indentation. Otherwise it goes directly before the tag.
    const lineStart = html.lastIndexOf('\n', head.end - 1) + 1;
    const isLineStart = !html.slice(lineStart, head.end).trim();
    edits.insert(isLineStart ? lineStart : head.end, `  ${style}\n`);
    return;
  }
  // Anything before the doctype would have the browser read the page as one of the last century.
  const top = /^\s*(?:<!doctype[^>]*>\s*)?/i.exec(html)![0].length;
  edits.insert(top, `${style}\n`);
}

function replaceSound(
  edits: TextEdits,
  html: string,
  elements: PageElement[],
  group: PageElement,
  captionId: string,
  sound: EffectSound | undefined,
): void {
  const id = `sfx-${captionId}`;
  const known = elements.find(({ tag, attributes }) => tag === 'audio' && attributes.id === id);
  const attributes = sound && [
    `id="${escapeHtml(id)}" class="clip" src="${escapeHtml(sound.src)}"`,
    `data-start="${Number.parseFloat(group.attributes['data-start'] ?? '') || 0}"`,
    `data-duration="${sound.durationSec}" data-track-index="${SFX_TRACK_INDEX}"`,
  ];
  const element = attributes ? `<audio ${attributes.join(' ')}></audio>` : '';
  if (known) {
    const { start, end } = wholeOf(known, html);
    // A sound that is removed takes the line break after it along. Insertion puts the element and
    // one break before the group, so adding a sound and removing it again gives back the same
    // text.
    const [lineBreak = ''] = element ? [] : (/^\n[^\S\n]*/.exec(html.slice(end)) ?? []);
    edits.replace({ start, end: end + lineBreak.length }, element);
  } else if (element) {
    edits.insert(group.startTag.start, `${element}\n`);
  }
}

/** From the start tag to the end tag, both included. */
function wholeOf({ startTag, content }: PageElement, html: string): { start: number; end: number } {
  // The content ends where the end tag begins, so the next ">" closes that tag. An element without
  // content is its start tag alone.
  return { start: startTag.start, end: content ? html.indexOf('>', content.end) + 1 : startTag.end };
}
