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

/** The tokens of a message's text. Each is counted once: a chat has thousands, and one of them grows. */
export function tokensOfMessage<Message extends object>(
  message: Message,
  textOf: (message: Message) => string,
): number {
  let tokens = counted.get(message);
  if (tokens === undefined) {
    tokens = estimateTokens(textOf(message));
    counted.set(message, tokens);
  }
  return tokens;
}

export { estimateTokens };
