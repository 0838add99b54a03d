import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** What the program's own windows send along; new with every run, and no page script can read it. */
export const windowCookie = { name: 'window', value: randomBytes(32).toString('base64url') };

export interface Refusal {
  status: 403 | 405;
  text: string;
}

/**
 * Why a loopback server should not answer a request, or undefined when a window of this program asks.
 * `hosts` are the names (with their port) under which windows know the server; a foreign page that has its
 * own name lead to this machine gives itself away by the Host header.
 */
export function refusalFor(request: IncomingMessage, hosts: readonly string[]): Refusal | undefined {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return { status: 405, text: 'Method not allowed' };
  }
  if (!hosts.includes(request.headers.host ?? '') || !hasWindowCookie(request)) {
    return { status: 403, text: 'Only for the windows of this program' };
  }
  return undefined;
}

function hasWindowCookie(request: IncomingMessage): boolean {
  const wanted = Buffer.from(`${windowCookie.name}=${windowCookie.value}`);
  return (request.headers.cookie ?? '').split('; ').some((cookie) => {
    const given = Buffer.from(cookie);
    return given.length === wanted.length && timingSafeEqual(given, wanted);
  });
}
