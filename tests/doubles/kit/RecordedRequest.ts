import type { IncomingMessage } from 'node:http';
import { tryParseJson } from '../../../common/json';

export interface RecordedRequest {
  method: string;
  /** Without the query. */
  path: string;
  query: Record<string, string>;
  /** The query as it came, where a name may stand twice. */
  search: string;
  headers: Record<string, string>;
  body: Buffer;
  /** The body when it is JSON. */
  json?: unknown;
  /** The parts of a form, in order. A file shows as its name, type and size. */
  form?: [name: string, value: string | { name: string; type: string; size: number; bytes: Buffer }][];
  time: number;
  /** When its answer had ended, or its client went away. */
  endTime?: number;
  /** The client went away before the answer had ended. */
  hungUp: boolean;
}

/** What a request must show. Every field given must fit; texts fit when equal. */
export interface Match {
  method?: string;
  path?: string | RegExp;
  headers?: Record<string, string | RegExp>;
  query?: Record<string, string>;
  /** Part of the JSON body (records by the fields given), or a text that the body holds. */
  body?: unknown;
}

export function matches(match: Match, request: RecordedRequest): boolean {
  const fits = (expected: string | RegExp, value: string | undefined) =>
    expected instanceof RegExp ? expected.test(value ?? '') : expected === value;
  return (
    (match.method === undefined || match.method === request.method) &&
    (match.path === undefined || fits(match.path, request.path)) &&
    Object.entries(match.headers ?? {}).every(([name, value]) =>
      fits(value, request.headers[name.toLowerCase()]),
    ) &&
    Object.entries(match.query ?? {}).every(([name, value]) => request.query[name] === value) &&
    (match.body === undefined ||
      (typeof match.body === 'string' ? request.body.includes(match.body) : holds(request.json, match.body)))
  );
}

/** Whether `value` has at least what `part` has. */
export function holds(value: unknown, part: unknown): boolean {
  if (typeof part !== 'object' || part === null) return Object.is(value, part);
  if (typeof value !== 'object' || value === null) return false;
  if (Array.isArray(part)) {
    return (
      Array.isArray(value) && part.length === value.length && part.every((item, i) => holds(value[i], item))
    );
  }
  return Object.entries(part).every(([key, item]) => holds((value as Record<string, unknown>)[key], item));
}

export async function recordRequest(incoming: IncomingMessage): Promise<RecordedRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  const body = Buffer.concat(chunks);
  const url = new URL(incoming.url ?? '/', 'http://double');
  const headers = Object.fromEntries(
    Object.entries(incoming.headers).map(([name, value]) => [name, String(value)]),
  );
  const type = headers['content-type'] ?? '';
  return {
    method: incoming.method ?? 'GET',
    path: url.pathname,
    query: Object.fromEntries(url.searchParams),
    search: url.search,
    headers,
    body,
    json: tryParseJson(body.toString()),
    form: /^(multipart\/form-data|application\/x-www-form-urlencoded)/.test(type)
      ? await readForm(body, type)
      : undefined,
    time: Date.now(),
    hungUp: false,
  };
}

async function readForm(body: Buffer, type: string): Promise<RecordedRequest['form']> {
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData();
  return Promise.all(
    [...form].map(async ([name, value]): Promise<NonNullable<RecordedRequest['form']>[number]> => {
      if (typeof value === 'string') return [name, value];
      const bytes = Buffer.from(await value.arrayBuffer());
      return [name, { name: value.name, type: value.type, size: value.size, bytes }];
    }),
  );
}
