import { isPlainObject, textOf } from '../json';
import type { GatewayTrouble } from './ChatMessage';
import type { StreamChunk } from './StreamChunk';

// While the model's service fails and is asked again, every chat says why nothing happens.

/** The notice for an event of an agent's stream: the reason of a wait, or nothing at its end. */
export function toGatewayNotice(event: { type: string; payload?: unknown }): StreamChunk | undefined {
  if (event.type === 'gateway-back') return { type: 'stream-notice', content: '' };
  if (event.type !== 'gateway-wait') return undefined;
  const reason = isPlainObject(event.payload) ? textOf(event.payload.message) : undefined;
  return { type: 'stream-notice', content: reason ?? 'unknown error' };
}

/** What a reply waits for after one more chunk of its stream. */
export function gatewayTroubleAfter(
  before: GatewayTrouble | undefined,
  { type, content }: StreamChunk,
): GatewayTrouble | undefined {
  if (type !== 'stream-notice') return before;
  return content ? { attempt: (before?.attempt ?? 0) + 1, reason: content } : undefined;
}
