import { isPlainObject, tryParseJson } from '../../../common/json';
import {
  isGatewayTaskUrl,
  type NormalizedPollResponse,
  normalizePollResponse,
  toGatewayContentUrl,
} from '../../../common/tasks';
import { putInPlace } from '../../../platform/files';
import { checkMedium, type Medium } from '../../media';
import {
  GatewayError,
  isSameOrigin,
  placeOrder,
  readError,
  readOrderAnswer,
  request,
  saveBody,
} from '../../remote';
import { isPassingStatus, LostAnswer } from '../../tasks';
import { type Gateway, withGateway } from './openGateway';
import { ProxyRouter } from './ProxyRouter';

const ENDPOINT = '/video/generations';
const JSON_ANSWER_MS = 60_000;
const ORDER_MS = 5 * 60_000;
/** A connection that has died in silence must not hold a task for ever; a long film takes its time. */
const DOWNLOAD_MS = 30 * 60_000;
/** It may be a whole page. */
const LONGEST_REASON = 500;

/** Orders a job at the gateway's asynchronous endpoint and answers its id. `kind` begins the error texts: "Video". */
export function submitGatewayJob(job: {
  kind: string;
  model: string;
  body: Record<string, unknown>;
  signal?: AbortSignal;
}): Promise<string> {
  return withGateway(async (gateway) => {
    const { mappedUrl, mappedBody, route } = routesOf(gateway, job.model).resolve(ENDPOINT, job.body)!;
    const send = () =>
      request(mappedUrl, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...route.extraHeaders },
        body: JSON.stringify(mappedBody),
        auth: gateway.auth,
        signal: job.signal,
        within: ORDER_MS,
      });
    const response = await placeOrder(send, job.signal);
    if (!response.ok) {
      const reason = await readError(response, `${job.kind} task creation failed`);
      throw new GatewayError(reason.slice(0, LONGEST_REASON), response.status);
    }
    const answer = await readOrderAnswer(response);
    const taskId = String((isPlainObject(answer) && answer.task_id) || '').trim();
    if (!taskId) throw new Error(`${job.kind} task creation returned no task_id`);
    return taskId;
  });
}

/** What the gateway says of a job. Fails with `LostAnswer` when it says nothing: the job may still be under way. */
export async function pollGatewayJob(jobId: string, signal?: AbortSignal): Promise<NormalizedPollResponse> {
  return unlessRefused(() =>
    withGateway(async (gateway) => {
      const router = routesOf(gateway);
      const address = router.getTaskUrl(router.resolve(ENDPOINT, {})!.route, jobId);
      const response = await request(address, { auth: gateway.auth, signal, within: JSON_ANSWER_MS });
      const answer = tryParseJson(await response.text());
      const message = `The gateway answered ${response.status} without the state of the job`;
      if ([401, 403].includes(response.status)) throw new GatewayError(message, response.status);
      if (isPassingStatus(response.status) || answer === undefined) throw new LostAnswer(message);
      return normalizePollResponse(answer);
    }),
  );
}

/**
 * Writes the finished file of a job to `file`, in place of an earlier one once it has proved to be of its kind. The
 * key goes to the gateway's own origin only. A refused link is a lost answer: the job has a fresh one when asked again.
 */
export async function downloadGatewayFile(download: {
  kind: string;
  url: string;
  file: string;
  medium: Medium;
  signal?: AbortSignal;
}): Promise<void> {
  const { kind, file, medium, signal } = download;
  await unlessRefused(() =>
    withGateway(async ({ root, auth }) => {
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
        await response.body?.cancel();
        const message = `${kind} download failed (HTTP ${response.status})`;
        throw isPassingStatus(response.status)
          ? new LostAnswer(message)
          : new GatewayError(message, response.status);
      }
      await putInPlace(file, async (temporary) => {
        await saveBody(response, temporary);
        await checkMedium(temporary, medium);
        signal?.throwIfAborted();
      });
    }),
  );
}

/** A job is paid for: a key or link that is refused now ends nothing. */
async function unlessRefused<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    const { status, message } = error as GatewayError;
    throw status === 401 || status === 403 ? new LostAnswer(message, { cause: error }) : error;
  }
}

function routesOf({ baseUrl, apiKey }: Gateway, model = ''): ProxyRouter {
  const extraHeaders = { 'X-DashScope-Async': 'enable' };
  return new ProxyRouter([
    { endpoint: ENDPOINT, provider: 'newapi', baseUrl, apiKey, model, enabled: true, extraHeaders },
  ]);
}
