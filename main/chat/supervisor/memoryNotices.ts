/*
 * Checks raw memory events and merges the valid ones of a run into one notice. Events pass through
 * normalizeOmActivation first, so that the merging can add and compare numbers that are known to
 * be finite.
 */
import type { ContextMemoryNotice } from '../../../common/chat';
import { isPlainObject, textOf } from '../../../common/json';

/** Reads what a "data-om-activation" event says; nothing for one that says nothing. */
export function normalizeOmActivation(data: unknown): ContextMemoryNotice | undefined {
  if (!isPlainObject(data)) return undefined;
  const { operationType } = data;
  if (operationType !== 'observation' && operationType !== 'reflection') return undefined;
  // A missing or null count is 0, and a numeric string is converted; text such as 'many' becomes
  // NaN and fails the finite check below.
  const messagesActivated = Number(data.messagesActivated ?? 0);
  const tokensActivated = Number(data.tokensActivated ?? 0);
  const observationTokens = Number(data.observationTokens ?? 0);
  if (![messagesActivated, tokensActivated, observationTokens].every(Number.isFinite)) return undefined;
  // observationTokens alone do not make a notice.
  if (messagesActivated <= 0 && tokensActivated <= 0) return undefined;
  const activatedAt = textOf(data.activatedAt) ?? new Date().toISOString();
  return { operationType, messagesActivated, tokensActivated, observationTokens, activatedAt };
}

/** One notice for all of a run, in the order in which they came. */
export function coalesceOmActivationNotices(notices: readonly ContextMemoryNotice[]): ContextMemoryNotice {
  const last = notices.at(-1);
  if (!last) throw new Error('coalesceOmActivationNotices requires at least one input');
  // Messages add up, but tokens take the highest value; observationTokens and activatedAt are
  // those of the last notice.
  return {
    ...last,
    operationType: notices.some(({ operationType }) => operationType === 'reflection')
      ? 'reflection'
      : last.operationType,
    messagesActivated: notices.reduce((sum, notice) => sum + notice.messagesActivated, 0),
    tokensActivated: Math.max(0, ...notices.map((notice) => notice.tokensActivated)),
  };
}
