import type { ContextUsageEstimate } from '../../../common/chat';
import { estimateTokens } from '../../../platform/agents/memory/tokens';

export const CONTEXT_TOKEN_LIMIT = 200_000;

/** Whole percent, 100 at most. */
export function contextPercent(tokens: number, limit = CONTEXT_TOKEN_LIMIT): number {
  return limit > 0 ? Math.min(100, Math.round((tokens / limit) * 100)) : 0;
}

/** "~999", "~1K", "~12.3K". */
export function formatTokenCount(tokens: number): string {
  return tokens < 1000 ? `~${tokens}` : `~${Number((tokens / 1000).toFixed(1))}K`;
}

/** How much of the whole bar each kind of content takes, in percent. */
export function contextBarSegments({
  breakdown,
  limitTokens,
}: Pick<ContextUsageEstimate, 'breakdown' | 'limitTokens'>) {
  return breakdown.map(({ category, tokens }) => ({
    category,
    widthPercent: limitTokens > 0 ? (tokens / limitTokens) * 100 : 0,
  }));
}

const counted = new WeakMap<object, number>();

/** The tokens of all these messages. Each is counted once: a chat has thousands, and one of them grows. */
export function tokensOfMessages<Message extends object>(
  messages: readonly Message[],
  textOf: (message: Message) => string,
): number {
  return countOnce(messages, () =>
    messages.reduce((sum, message) => sum + countOnce(message, () => estimateTokens(textOf(message))), 0),
  );
}

function countOnce(subject: object, count: () => number): number {
  const tokens = counted.get(subject) ?? count();
  counted.set(subject, tokens);
  return tokens;
}

export { estimateTokens };
