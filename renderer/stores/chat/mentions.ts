const MENTION = /@([A-Za-z][\w-]*)/g;

export type MentionSegment =
  | { type: 'text'; value: string }
  | {
      type: 'mention';
      /** With the "@". */
      value: string;
      agentId: string;
    };

/** The agents a chat text names, each once, in the order in which they appear. */
export function extractMentions(text: string): string[] {
  return [...new Set([...text.matchAll(MENTION)].map(([, agentId]) => agentId as string))];
}

export function splitMentionSegments(text: string): MentionSegment[] {
  const segments: MentionSegment[] = [];
  let end = 0;
  for (const { 0: value, 1: agentId, index } of text.matchAll(MENTION)) {
    if (index > end) segments.push({ type: 'text', value: text.slice(end, index) });
    segments.push({ type: 'mention', value, agentId: agentId as string });
    end = index + value.length;
  }
  if (end < text.length) segments.push({ type: 'text', value: text.slice(end) });
  return segments;
}

/**
 * What has been typed of an agent's id or name before the caret: "" right after the "@", nothing outside a mention. After
 * a Latin letter or a digit it belongs to an address.
 */
export function getMentionQueryAtCaret(text: string, caret: number): string | undefined {
  return /(?:^|[^A-Za-z0-9])@((?:\p{L}[\p{L}\p{M}\w-]*)?)$/u.exec(text.slice(0, caret))?.[1];
}

/** Addresses a text to an agent. The orchestrator listens anyway. */
export function prependAgentMention(text: string, agentId: string | null | undefined): string {
  if (!agentId || agentId === 'orchestrator' || extractMentions(text).includes(agentId)) return text;
  return `@${agentId} ${text}`;
}
