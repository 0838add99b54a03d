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
): { html: string; warnings: string[] } {
  const warnings: string[] = [];
  let text = html;
  for (const patch of patches) {
    const elements = readElements(text);
    const root = findRoot(elements);
    const element = patch.target === 'clip' ? findClip(elements, patch.clipId) : root;
    if (!element) throw new Error('root composition tag not found');
    const edits = new TextEdits();
    setTime(edits, element, 'data-start', patch.dataStart);
    setTime(edits, element, 'data-duration', patch.dataDuration);
    if (patch.target === 'clip' && patch.removeLoop) {
      const loop = element.attributeSpans.loop;
      if (loop) edits.replace(loop, '');
      const names = [element.attributes.id!, root?.attributes.id].filter((name) => name !== undefined);
      if (!stopScriptLoops(edits, text, elements, names))
        warnings.push(`no loop removed for ${patch.clipId}`);
    }
    text = edits.apply(text);
  }
  return { html: text, warnings };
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

/** Ends endless repeats in the scripts that name the clip or the composition; answers whether there were any. */
function stopScriptLoops(edits: TextEdits, text: string, elements: PageElement[], names: string[]): boolean {
  let changed = false;
  for (const { tag, content } of elements) {
    if (tag !== 'script' || !content) continue;
    const script = text.slice(content.start, content.end);
    if (!names.some((name) => script.includes(name))) continue;
    const stopped = script.replace(/repeat\s*:\s*-1/g, 'repeat:0');
    if (stopped === script) continue;
    edits.replace(content, stopped);
    changed = true;
  }
  return changed;
}
