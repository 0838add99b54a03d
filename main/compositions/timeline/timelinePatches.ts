import { findRoot, type PageElement, readElements, TextEdits } from '../../../platform/compositor';

export interface TimelinePatch {
  /** Anything but "clip" is the composition as a whole. */
  target: 'root' | 'clip';
  clipId?: string;
  /** Seconds. */
  dataStart?: number;
  dataDuration?: number;
  /** Also stops what scripts repeat for ever around this clip. */
  removeLoop?: boolean;
}

/**
 * Retimes clips and the composition. Everything but the attributes in question stays as it was, letter for letter.
 * Throws at the first patch that does not fit.
 */
export function applyTimelinePatches(
  html: string,
  patches: readonly TimelinePatch[],
): { html: string; appliedPatches: TimelinePatch[]; warnings: string[] } {
  const warnings: string[] = [];
  const leftBehind = new Set<string>();
  let text = html;
  for (const patch of patches) {
    const elements = readElements(text);
    const root = findRoot(elements);
    const element = patch.target === 'clip' ? findClip(elements, patch.clipId) : root;
    if (!element) throw new Error('root composition tag not found');
    const { id = '', 'data-start': start = '0' } = element.attributes;
    const isMoved = patch.dataStart !== undefined && patch.dataStart !== Number(start);
    if (patch.target === 'clip' && isMoved && isAnimatedAtTime(text, elements, id)) leftBehind.add(id);
    const edits = new TextEdits();
    setTime(edits, element, 'data-start', patch.dataStart);
    setTime(edits, element, 'data-duration', patch.dataDuration);
    const { loop } = element.attributeSpans;
    const removeLoop = patch.target === 'clip' && patch.removeLoop;
    if (removeLoop && loop) edits.replace(loop, '');
    text = edits.apply(text);
    if (!removeLoop) continue;
    const { html: calmed, removed } = disableScriptLoops(text, element.attributes.id!, root?.attributes.id);
    text = calmed;
    if (!removed) warnings.push(`no loop removed for ${patch.clipId}`);
  }
  if (leftBehind.size > 0) {
    warnings.push(
      `the animations of ${[...leftBehind].join(', ')} still play at their old seconds, so these clips may stay unseen: correct the positions in the script of the page`,
    );
  }
  return { html: text, appliedPatches: [...patches], warnings };
}

/** Whether a script moves the clip at a fixed second of the film: `tl.from("#title b", { … }, 3)`. */
function isAnimatedAtTime(text: string, elements: PageElement[], clipId: string): boolean {
  const animation = /["'`]#([\w-]+)[^"'`]*["'`][^;]*?,\s*\d+(?:\.\d+)?\s*\)/g;
  return elements.some(
    ({ tag, content }) =>
      tag === 'script' &&
      content &&
      [...text.slice(content.start, content.end).matchAll(animation)].some(([, id]) => id === clipId),
  );
}

function findClip(elements: PageElement[], clipId: string | undefined): PageElement {
  if (!clipId) throw new Error('clip patch requires clipId');
  // A hyphen ends the word too: the class "audio-clip" marks a clip.
  const clips = elements.filter(({ attributes }) => attributes.id && /\bclip\b/.test(attributes.class ?? ''));
  const clip = clips.find(({ attributes }) => attributes.id === clipId);
  if (clip) return clip;
  const known = clips.map(({ attributes }) => attributes.id).join(', ');
  throw new Error(`clip not found: ${clipId}; availableClipIds: [${known}]`);
}

function setTime(edits: TextEdits, element: PageElement, name: string, seconds: number | undefined): void {
  if (seconds === undefined) return;
  const attribute = `${name}="${Math.round(seconds * 1000) / 1000}"`;
  const known = element.attributeSpans[name];
  if (known) edits.replace(known, attribute);
  else edits.addAttribute(element, attribute);
}

/** Ends endless repeats in the scripts that name the clip or the composition. */
function disableScriptLoops(
  text: string,
  clipId: string,
  rootId?: string,
): { html: string; removed: boolean } {
  const edits = new TextEdits();
  for (const { tag, content } of readElements(text)) {
    if (tag !== 'script' || !content) continue;
    const script = text.slice(content.start, content.end);
    if (!script.includes(clipId) && !(rootId && script.includes(rootId))) continue;
    edits.replace(content, script.replace(/repeat\s*:\s*-1/g, 'repeat:0'));
  }
  const html = edits.apply(text);
  return { html, removed: html !== text };
}
