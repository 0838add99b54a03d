/*
 * Turns the messages of a chat into a script of titled sections. `parseScript` picks one message
 * and tries it as JSON, first the fenced part and then the whole; what is not JSON is read as
 * paragraphs. Both readers fill gaps in the same way, with numbered section titles and with
 * bullets cut from the narration. Nothing is kept between calls.
 */
import type { DeliverableScript, DeliverableSection } from '../../../common/generation';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';

const UNTITLED = 'Untitled Script';

/** The last script that an assistant wrote in a chat, as JSON or as plain text. */
export function parseScript(messages: readonly unknown[]): DeliverableScript {
  // Blank replies do not count, so an empty last one does not hide the script before it.
  const contents = messages.flatMap((message) => {
    const { role, content } = isPlainObject(message) ? message : {};
    return role === 'assistant' && typeof content === 'string' && content.trim() ? [content] : [];
  });
  const content = contents.at(-1);
  if (content === undefined) throw new Error('No assistant script found in chat history');

  // The shortest match is taken, so only the first fenced block is tried. Text around it, such as
  // "Enjoy!", does no harm.
  const [, fenced = ''] = /```(?:json)?(.*?)```/is.exec(content) ?? [];
  const json = tryParseJson(fenced.trim()) ?? tryParseJson(content.trim());
  // Only `undefined` leads to the text reader; JSON that is no object, such as `null`, makes
  // `readJson` throw.
  return json === undefined ? readText(content) : readJson(json);
}

function readJson(script: unknown): DeliverableScript {
  if (typeof script !== 'object' || script === null) throw new Error('Script JSON must be an object');
  const { title, sections } = script as Record<string, unknown>;
  return {
    title: trimmed(title) || UNTITLED,
    sections: (Array.isArray(sections) ? sections : []).map(readJsonSection),
  };
}

/**
 * An entry that is no object becomes an empty section and is not dropped, so the numbers in
 * default titles match the positions in the list.
 */
function readJsonSection(entry: unknown, index: number): DeliverableSection {
  const section = isPlainObject(entry) ? entry : {};
  const { slideContent } = section;
  const narration = trimmed(section.narration);
  // An `imagePrompt` that is an empty string stays empty; only one that is no string gives way to
  // the narration. Items of a `slideContent` list are trimmed but keep their bullet marks, unlike
  // those cut from a string.
  return {
    title: trimmed(section.title) || sectionTitle(index),
    narration,
    imagePrompt: typeof section.imagePrompt === 'string' ? section.imagePrompt.trim() : narration,
    slideContent: Array.isArray(slideContent)
      ? slideContent.map((line) => String(line ?? '').trim()).filter(Boolean)
      : bulletsOf(
          typeof slideContent === 'string'
            ? slideContent.split(/\n/).flatMap(sentencesOf)
            : sentencesOf(narration),
        ),
  };
}

/** Paragraphs: the first names the script, each other one is a section. */
function readText(content: string): DeliverableScript {
  const blocks = content
    .replaceAll('\r\n', '\n')
    .split(/\n\s*\n/)
    .map((block) => block.trim())
    .filter(Boolean);
  // With a single block `others` is empty, and that block is both the source of the title and the
  // only section.
  const [first = '', ...others] = blocks;
  const title = withoutHeadingMarks(first.split('\n')[0] ?? '');
  return {
    title: title || UNTITLED,
    sections: (others.length > 0 ? others : blocks).map(readTextSection),
  };
}

function readTextSection(block: string, index: number): DeliverableSection {
  const lines = block.split('\n').map((line) => line.trim());
  const heading = lines.find((line) => /^#{1,6}\s/.test(line));
  const body = lines.filter((line) => line && line !== heading);
  // A block that is only a heading has no body, so the block itself becomes the narration.
  const narration = body.join(' ') || block;
  return {
    title: (heading && withoutHeadingMarks(heading)) || sectionTitle(index),
    narration,
    imagePrompt: narration,
    slideContent: bulletsOf(body.length > 0 ? body : sentencesOf(narration)),
  };
}

/** What a section without a title of its own is called. */
export function sectionTitle(index: number): string {
  return `Section ${index + 1}`;
}

/**
 * The order matters, as both patterns look at the start: "## 1. Opening" becomes "1. Opening",
 * then "Opening".
 */
function withoutHeadingMarks(line: string): string {
  return line
    .replace(/^#{1,6}\s*/, '')
    .replace(/^\d+[.)]\s*/, '')
    .trim();
}

function sentencesOf(text: string): string[] {
  // The lookbehind leaves the mark with its sentence: "One. Two!" gives "One." and "Two!".
  return text.split(/(?<=[.!?])\s+/);
}

function bulletsOf(lines: string[]): string[] {
  return lines.map((line) => line.trim().replace(/^[-*•]\s*/, '')).filter(Boolean);
}

function trimmed(value: unknown): string {
  return textOf(value)?.trim() ?? '';
}
