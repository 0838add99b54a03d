import type { ChatAttachment } from '../pipeline/pipelineAttachments';

// Attached files go along as a list at the end of the message's text, which agents and windows both read.

const HEADING = 'Attached project files:';
const BLOCK = new RegExp(`\\n[^\\S\\n]*\\n${HEADING}\\n`);

export type MessageAttachment = Pick<ChatAttachment, 'name' | 'path' | 'sourceLabel'> & { kind: string };

/** The list to put after a message's text; nothing without attachments. */
export function buildAttachmentBlock(attachments: readonly MessageAttachment[]): string {
  if (attachments.length === 0) return '';
  const items = attachments.map(({ name, path, kind, sourceLabel }, index) => {
    const details = sourceLabel ? `${kind}, source: ${sourceLabel}` : kind;
    return `${index + 1}. ${name} (${details})\n   path: ${path}`;
  });
  return `\n\n${[HEADING, ...items].join('\n')}`;
}

/** The files that a sent text lists. */
export function parseAttachmentBlock(text: string): MessageAttachment[] {
  const block = BLOCK.exec(text);
  if (!block) return [];
  const lines = text.slice(block.index + block[0].length).split('\n');
  return lines.flatMap((line, index) => {
    // A name may hold brackets of its own: "harbour (1).png (image)".
    const [, name, kind, sourceLabel] = /^\d+\.\s+(.+?)\s+\((\w+)(?:, source: (.+))?\)$/.exec(line) ?? [];
    const path = /^path:\s+(.+)$/.exec(lines[index + 1]?.trim() ?? '')?.[1];
    return name && kind && path ? [{ name, path, kind, sourceLabel }] : [];
  });
}

/** What the user wrote, without that list. */
export function stripAttachmentBlock(text: string): string {
  const block = BLOCK.exec(text);
  return block ? text.slice(0, block.index).trimEnd() : text;
}
