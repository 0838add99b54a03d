import { isPlainObject, ownValue, presentFields, textOf } from '../json';

/** What a task-status answer of the gateway says; a field is absent when the answer does not tell. */
export interface NormalizedPollResponse {
  /** "completed", "failed", "queued", "in_progress", or the service's own word when it is none it knows. */
  status?: string;
  url?: string;
  error?: { message: string };
}

type Fields = Record<string, unknown>;

const STATUS_WORDS: Record<string, string> = {
  completed: 'completed',
  success: 'completed',
  succeeded: 'completed',
  done: 'completed',
  failed: 'failed',
  fail: 'failed',
  failure: 'failed',
  error: 'failed',
  rejected: 'failed',
  expired: 'failed',
  timeout: 'failed',
  timed_out: 'failed',
  cancelled: 'failed',
  canceled: 'failed',
  queued: 'queued',
  pending: 'queued',
  created: 'queued',
  queueing: 'queued',
  in_progress: 'in_progress',
  processing: 'in_progress',
  running: 'in_progress',
};

/**
 * The gateway passes on what many services answer: the state lies in the answer, in its `data`, or in the `data` of that.
 * An answer that is a refusal, by its HTTP status, ends the job when it says why.
 */
export function normalizePollResponse(answer: unknown, isRefusal = false): NormalizedPollResponse {
  const layers: Fields[] = [];
  for (let layer = answer; isPlainObject(layer) && layers.length < 3; layer = layer.data) layers.push(layer);

  let status: string | undefined;
  let error: { message: string } | undefined;
  for (const layer of layers) {
    const found = statusOf(layer);
    if (status === undefined || found === 'completed' || found === 'failed') status = found ?? status;
    error = errorOf(layer) ?? error;
  }
  // What lies around a failure may well say that asking went fine.
  const from = isRefusal ? 0 : layers.findIndex((layer) => statusOf(layer) === 'failed');
  const failed = layers.slice(from);
  // Some services give the reason a field of its own, while "message" only says that asking went fine.
  const reason =
    failed.map(({ fail_reason }) => reasonOf(fail_reason)).findLast(Boolean) ??
    failed.map(reasonOf).findLast(Boolean);
  if (reason && isRefusal) return { status: 'failed', error: { message: reason } };
  if (reason && status === 'failed') error = { message: reason };
  const url =
    pickUrl(layers.flatMap((layer) => pickUrl(urlsOf(layer)) ?? [])) ??
    // And the same field holds the address of what did not fail.
    (status === 'completed'
      ? layers.map(({ fail_reason }) => addressIn(fail_reason)).find(Boolean)
      : undefined);
  if (status !== undefined || url !== undefined) return presentFields({ status, url, error });

  const [outer] = layers;
  if (typeof outer?.code === 'string' && (outer.data ?? null) === null) {
    const message = typeof outer.message === 'string' ? outer.message : outer.code;
    if (message && message !== 'success') return { status: 'failed', error: { message } };
  }
  return {};
}

/** The address of the finished file, when `url` is that of a video task at the gateway; else the address itself. */
export function toGatewayContentUrl(url: string): string {
  if (!isGatewayTaskUrl(url)) return url;
  const parsed = new URL(url);
  const path = parsed.pathname.replace(/\/$/, '');
  if (path.endsWith('/content')) return url;
  parsed.pathname = `${path}/content`;
  return parsed.href;
}

/** What ends like a film is one. */
const TASK_ID = String.raw`[^/]+(?<!\.(?:mp4|mov|webm|m4v))`;
/** Behind any version, as gateways have them in their addresses: "/v1", "/v4", "/v1beta/openai". */
const TASK_PATH = new RegExp(
  String.raw`/v\d+\w*(?:/openai)?/(?:videos/${TASK_ID}(?:/content)?|video/generations/${TASK_ID})/?$`,
);

/** Whether the address is that of a task, not of a file. */
export function isGatewayTaskUrl(url: string): boolean {
  return URL.canParse(url) && TASK_PATH.test(new URL(url).pathname);
}

function statusOf(layer: Fields): string | undefined {
  const output = isPlainObject(layer.output) ? layer.output : {};
  const word = [layer.status, layer.state, output.task_status].find((value) => typeof value === 'string');
  if (typeof word !== 'string') return undefined;
  return ownValue(STATUS_WORDS, word.toLowerCase()) ?? word;
}

function errorOf(layer: Fields): { message: string } | undefined {
  const inner = isPlainObject(layer.error) ? layer.error.message : undefined;
  if (typeof inner === 'string') return { message: inner };
  return typeof layer.message === 'string' && typeof layer.code === 'string'
    ? { message: layer.message }
    : undefined;
}

/** What a refusal or a failure says of itself: a text, alone, in a record or in a list of them. */
function reasonOf(value: unknown): string | undefined {
  if (Array.isArray(value)) return reasonOf(value[0]);
  if (!isPlainObject(value))
    return /^(success|succeed|succeeded|ok)$/i.test(String(value)) ? undefined : textOf(value);
  const { error, message, msg, detail } = value;
  return reasonOf(error) ?? reasonOf(message) ?? reasonOf(msg) ?? reasonOf(detail);
}

/** Every address a layer may hold, the likeliest first. */
function urlsOf(layer: Fields): string[] {
  const records = (value: unknown) => (Array.isArray(value) ? value.filter(isPlainObject) : []);
  const record = (value: unknown) => (isPlainObject(value) ? value : {});
  const candidates = [
    layer.result_url,
    layer.video_url,
    ...records(layer.results).flatMap(({ fileUrl, file_url, url }) => [fileUrl, file_url, url]),
    record(layer.video).url,
    ...records(layer.creations).map(({ url }) => url),
    ...records(layer.output).flatMap(({ url, content }) => [
      url,
      ...records(content).map((part) => part.url),
    ]),
    ...[layer.output, layer.result]
      .map(record)
      .flatMap(({ video_url, videoUrl, url }) => [video_url, videoUrl, url]),
    layer.url,
  ];
  return candidates.flatMap((candidate) => textOf(candidate) ?? []);
}

function addressIn(value: unknown): string | undefined {
  const text = textOf(value)?.trim();
  return text && /^https?:/i.test(text) && URL.canParse(text) ? text : undefined;
}

function pickUrl(urls: string[]): string | undefined {
  return urls.find((url) => !isGatewayTaskUrl(url)) ?? urls[0];
}
