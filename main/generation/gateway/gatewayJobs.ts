import { tryParseJson } from '../../../common/json';
import { maskSecrets } from '../../../common/secrets';
import {
  isGatewayTaskUrl,
  type NormalizedPollResponse,
  normalizePollResponse,
  toGatewayContentUrl,
} from '../../../common/tasks';
import { writeFileAtomic } from '../../../platform/files';
import { gatewayRoot, isSameOrigin, request } from '../../remote';
import { getSettings, resolveNewApiCredentials } from '../../settings';
import { isPassingStatus, LostAnswer } from '../../tasks';
import { openGateway } from './openGateway';
import { ProxyRouter } from './ProxyRouter';

const ENDPOINT = '/video/generations';
const JSON_ANSWER_MS = 60_000;
const ORDER_MS = 5 * 60_000;
/** A connection that has died in silence must not hold a task for ever; a long film takes its time. */
const DOWNLOAD_MS = 30 * 60_000;

/**
 * Orders a job at the gateway's asynchronous endpoint and answers its id. `kind` begins the error texts: "Video".
 * Never tried again by itself, since a lost answer may belong to an order that was taken.
 */
export async function submitGatewayJob(job: {
  kind: string;
  model: string;
  body: Record<string, unknown>;
  signal?: AbortSignal;
}): Promise<string> {
  const { router, auth } = await openRoutes(job.model);
  const { mappedUrl, mappedBody, route } = router.resolve(ENDPOINT, job.body)!;
  const response = await request(mappedUrl, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...route.extraHeaders },
    body: JSON.stringify(mappedBody),
    auth,
    signal: job.signal,
    within: ORDER_MS,
  });
  const text = await response.text();
  if (!response.ok) {
    console.error(
      `[gateway] ${job.kind} task creation failed (HTTP ${response.status}):`,
      maskSecrets(text.slice(0, 500)),
    );
    throw new Error(`${job.kind} task creation failed (HTTP ${response.status})`);
  }
  const answer = tryParseJson(text) as { task_id?: string | number } | null | undefined;
  const taskId = String(answer?.task_id ?? '').trim();
  if (!taskId) throw new Error(`${job.kind} task creation returned no task_id`);
  return taskId;
}

/** What the gateway says of a job. Fails with `LostAnswer` when it says nothing: the job may still be under way. */
export async function pollGatewayJob(jobId: string, signal?: AbortSignal): Promise<NormalizedPollResponse> {
  const { router, auth } = await openRoutes();
  const { route } = router.resolve(ENDPOINT, {})!;
  const response = await request(router.getTaskUrl(route, jobId), { auth, signal, within: JSON_ANSWER_MS });
  const answer = tryParseJson(await response.text());
  if (isPassingStatus(response.status) || answer === undefined) {
    throw new LostAnswer(`The gateway answered ${response.status} without the state of the job`);
  }
  return normalizePollResponse(answer);
}

/** Writes the finished file of a job to `file`. The key goes to the gateway's own origin only. */
export async function downloadGatewayFile(download: {
  kind: string;
  url: string;
  file: string;
  signal?: AbortSignal;
}): Promise<void> {
  const { root, auth } = await openRoutes();
  const { kind, file, signal } = download;
  const url = toGatewayContentUrl(download.url);
  const options = { auth, signal, within: DOWNLOAD_MS };
  let response = await request(url, options);
  if ([401, 403].includes(response.status) && isGatewayTaskUrl(url) && !isSameOrigin(url, root)) {
    // The gateway under another of its names: the same path at the address we know may have the key.
    await response.body?.cancel();
    const { pathname, search } = new URL(url);
    response = await request(new URL(pathname + search, root), options);
  }
  if (!response.ok) {
    const message = `${kind} download failed (HTTP ${response.status})`;
    throw isPassingStatus(response.status) ? new LostAnswer(message) : new Error(message);
  }
  await writeFileAtomic(file, new Uint8Array(await response.arrayBuffer()));
}

async function openRoutes(model = '') {
  const { baseUrl, apiKey, root, auth } = await openGateway();
  const extraHeaders = { 'X-DashScope-Async': 'enable' };
  const router = new ProxyRouter([
    { endpoint: ENDPOINT, provider: 'newapi', baseUrl, apiKey, model, enabled: true, extraHeaders },
  ]);
  return { root, router, auth };
}
