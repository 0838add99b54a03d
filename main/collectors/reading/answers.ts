import { isPlainObject, textOf } from '../../../common/json';
import type { PageScriptResult } from '../browser';
import { failureText } from '../failureText';

// Page scripts answer what a page holds, and pages change. So nothing that comes from them is taken for granted.

type Fields = Record<string, unknown>;

/** The first of these fields that says something, without the blanks around it. */
export function textIn(fields: Fields, ...names: string[]): string | undefined {
  for (const name of names) {
    const value = fields[name];
    const text = typeof value === 'number' ? String(value) : textOf(value)?.trim();
    if (text) return text;
  }
  return undefined;
}

export function numberIn(fields: Fields, name: string): number | undefined {
  const value = fields[name];
  if (value === undefined || value === null || value === '' || typeof value === 'boolean') return undefined;
  return Number.isFinite(Number(value)) ? Number(value) : undefined;
}

/** The records of a list; none where there is no list. */
export function recordsIn(value: unknown): Fields[] {
  return Array.isArray(value) ? value.filter(isPlainObject) : [];
}

export function recordOf(value: unknown): Fields {
  return isPlainObject(value) ? value : {};
}

/** Whether a post's figures could be read: "success" when all were, "failed" when none was. */
export function statusOf(counts: (number | undefined)[]): 'success' | 'partial' | 'failed' {
  const known = counts.filter((count) => count !== undefined).length;
  if (known === 0) return 'failed';
  return known < counts.length ? 'partial' : 'success';
}

/** Platforms count from 1970, some in seconds, some in milliseconds. */
export function isoTimeOf(value: unknown): string | undefined {
  const time = Number(value);
  if (!Number.isFinite(time) || time <= 0) return undefined;
  const date = new Date(time > 1e12 ? time : time * 1000);
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}

/** What the scripts of all platforms answer in place of words. */
const CODES: Record<string, string> = {
  not_logged_in: 'signedOut',
  needs_human: 'needsHuman',
  gone: 'gone',
  hidden: 'hidden',
  no_input: 'noInput',
  off_air: 'offAir',
};

/** Why a script has found nothing. */
export function reasonOf({ message, code }: PageScriptResult, fallback: string): string {
  const key = typeof code === 'string' ? CODES[code] : undefined;
  return (typeof message === 'string' && message.trim()) || (key && failureText(key)) || fallback;
}

/** Fails where the script did. The code goes along. */
export function assertFound(result: PageScriptResult, fallback: string): void {
  if (result.status !== 'error') return;
  const error = new Error(reasonOf(result, fallback));
  throw result.code === undefined ? error : Object.assign(error, { code: result.code });
}

/** The same for what is there or not: a page that only moved on has shown nothing. */
export function assertRead(result: PageScriptResult, fallback: string): void {
  assertFound(result, fallback);
  if (result.status !== 'success') throw new Error(reasonOf(result, fallback));
}

/** A wish for so many posts. */
export function clampLimit(limit = 20, most = 100): number {
  return Math.min(most, Math.max(1, Math.round(limit) || 1));
}
