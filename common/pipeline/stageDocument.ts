import { isMereHeading } from '../markdown';
import { FRONTMATTER_PATTERN, parseFrontmatterYaml, serializeFrontmatterYaml } from './frontmatter';

/** Saves write "ready", marks write "stale"; "generating" and "failed" come from the stage editor. */
export type StageDocumentStatus = 'ready' | 'stale' | 'generating' | 'failed' | 'unknown';

export interface StageDocumentHeader {
  stage: string;
  status: StageDocumentStatus;
  source: string;
  updatedAt: string;
  generatedAt?: string;
  inputHash?: string;
  outputHash?: string;
  downstreamPolicy?: string;
  affects?: string[];
  coverImage?: string;
}

/** The document a production stage leaves in the project: a small header and a Markdown body. */
export interface StageDocument {
  frontmatter: StageDocumentHeader;
  /** The body, trimmed. */
  content: string;
  raw: string;
}

export function parseStageDocument(raw: string, now = new Date().toISOString()): StageDocument {
  const [, header, body = raw] = FRONTMATTER_PATTERN.exec(raw) ?? [];
  const values = parseFrontmatterYaml(header ?? '');
  const text = (key: string, otherwise?: string) => (values[key] ? String(values[key]) : otherwise);
  const frontmatter: StageDocumentHeader = {
    stage: text('stage', 'unknown')!,
    status: text('status', 'unknown') as StageDocumentStatus,
    source: text('source', header === undefined ? 'imported' : 'generated')!,
    updatedAt: text('updatedAt', now)!,
  };
  for (const key of ['generatedAt', 'inputHash', 'outputHash', 'downstreamPolicy', 'coverImage'] as const) {
    if (values[key]) frontmatter[key] = text(key);
  }
  if (Array.isArray(values.affects)) frontmatter.affects = values.affects;
  return { frontmatter, content: trimBody(body), raw };
}

/** Whether somebody has begun to write a document, whatever the stages keep in its header. */
export function isBegunDocument(raw: string): boolean {
  const header = FRONTMATTER_PATTERN.exec(raw)?.[1] ?? '';
  // People set off a scene with the same dashes.
  const isHeader = header.split('\n').every((line) => /^\s*([\w-]+\s*:|$)/.test(line));
  return !isHeader || !isMereHeading(parseStageDocument(raw).content);
}

export function composeStageDocument(header: object, body: string): string {
  return joinDocument(serializeFrontmatterYaml(header), body);
}

/**
 * The same document with the given header values (`undefined` removes one) and body. Every other line of its header
 * stays as written.
 */
export function changeStageDocument(
  document: StageDocument,
  changes: Partial<StageDocumentHeader>,
  body = document.content,
): string {
  const mark = document.raw.startsWith('\uFEFF') ? '\uFEFF' : '';
  const header = FRONTMATTER_PATTERN.exec(document.raw)?.[1];
  if (header === undefined) return mark + composeStageDocument({ ...document.frontmatter, ...changes }, body);
  const lines = header.split(/\r?\n/);
  for (const [key, value] of Object.entries(changes)) {
    const line = serializeFrontmatterYaml({ [key]: value });
    const at = lines.findLastIndex((known) => known.split(':', 1)[0]?.trim() === key);
    lines.splice(at < 0 ? lines.length : at, 1, ...(line ? [line] : []));
  }
  return mark + joinDocument(lines.join('\n'), body);
}

function joinDocument(header: string, body: string): string {
  return `---\n${header}\n---\n\n${trimBody(body)}\n`;
}

/** Chinese paragraphs begin with two wide blanks, which belong to the text. */
function trimBody(body: string): string {
  return body.replace(/^[^\S\u3000]+/, '').trimEnd();
}

export function stripMdExtension(fileName: string): string {
  return fileName.replace(/\.md$/i, '');
}
