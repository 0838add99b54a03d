import { isPlainObject, tryParseJson } from '../../../common/json';
import {
  isGatewayTaskUrl,
  type NormalizedPollResponse,
  normalizePollResponse,
  toGatewayContentUrl,
} from '../../../common/tasks';
import { putInPlace } from '../../../platform/files';
import { AddressRefused } from '../../../platform/network';
import { checkMedium, type Medium } from '../../media';
import {
  AnswerTooLarge,
  emptyAnswer,
  GatewayError,
  isSameOrigin,
  NoAnswer,
  placeOrder,
  quoteReason,
  type RequestOptions,
  readOrderAnswer,
  readRefusal,
  request,
  saveBody,
} from '../../remote';
import { isPassingStatus, LostAnswer, type RemoteJob, ServiceLocked } from '../../tasks';
import { type GatewayOfOrder, orderAtGateway, withGatewayOfOrder } from './gatewayOfOrder';
import { type Gateway, KeyRefused } from './openGateway';
import { ProxyRouter } from './ProxyRouter';

const ENDPOINT = '/video/generations';
const JSON_ANSWER_MS = 60_000;
const ORDER_MS = 5 * 60_000;
const LARGEST_JSON = 16 * 1024 * 1024;
/** A connection that has died in silence must not hold a task for ever; a long film takes its time. */
const DOWNLOAD_MS = 30 * 60_000;
/** More than anybody makes, but less than a disk holds. In bytes. */
const LARGEST: Record<Medium, number> = { image: 2 ** 30, audio: 2 ** 30, video: 4 * 2 ** 30 };

/** What was made cannot be had now. */
export class NotDownloaded extends Error {
  override readonly name = 'NotDownloaded';
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

/** A job, and the gateway at which it is asked for. */
export interface GatewayJob extends RemoteJob {
  gateway: GatewayOfOrder;
}

/** Orders a job at the gateway's asynchronous endpoint. `kind` begins the error texts: "Video". */
export function submitGatewayJob(job: {
  kind: string;
  model: string;
  /** See `requireGatewayOf`. */
  modelOf?: unknown;
  body: Record<string, unknown>;
  signal?: AbortSignal;
}): Promise<GatewayJob> {
  return orderAtGateway(async (gateway) => {
    const { mappedUrl, mappedBody, route } = routesOf(gateway, job.model).resolve(ENDPOINT, job.body)!;
    const send = () =>
      request(mappedUrl, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...route.extraHeaders },
        body: JSON.stringify(mappedBody),
        auth: gateway.auth,
        ledBy: gateway.root,
        signal: job.signal,
        within: ORDER_MS,
        maxBytes: LARGEST_JSON,
      });
    const response = await placeOrder(send, job.signal);
    if (!response.ok) throw await readRefusal(response, `${job.kind} task creation failed`);
    const answer = await readOrderAnswer(response);
    const externalTaskId = String((isPlainObject(answer) && answer.task_id) || '').trim();
    if (!externalTaskId) throw emptyAnswer(answer, `${job.kind} task creation returned no task_id`);
    return { externalTaskId };
  }, job.modelOf);
}

/**
 * What the gateway says of a job. Fails with `LostAnswer` when it says nothing: the job may still be under way. One that
 * it does not know fails with status 404.
 */
export async function pollGatewayJob(
  job: RemoteJob & Partial<GatewayJob>,
  signal?: AbortSignal,
): Promise<NormalizedPollResponse> {
  return unlessRefused(() =>
    withGatewayOfOrder(job.gateway, async (gateway) => {
      const router = routesOf(gateway);
      const address = router.getTaskUrl(router.resolve(ENDPOINT, {})!.route, job.externalTaskId);
      const limits = { signal, within: JSON_ANSWER_MS, maxBytes: LARGEST_JSON, ledBy: gateway.root };
      const response = await request(address, { auth: gateway.auth, ...limits });
      const answer = tryParseJson(await response.text());
      const message = `The gateway answered ${response.status} without the state of the job`;
      if ([401, 403].includes(response.status)) throw new GatewayError(message, response.status);
      if (isPassingStatus(response.status) || answer === undefined) throw new LostAnswer(message);
      const state = normalizePollResponse(answer, response.status >= 400);
      if (state.error) state.error.message = quoteReason(state.error.message);
      // It may be the job of another account.
      if (response.status === 404) throw new NotDownloaded(state.error?.message ?? message, response.status);
      return state;
    }),
  );
}

/**
 * Writes the finished file of a job to `file`, in place of an earlier one once it has proved to be of its kind. A refused
 * link is a lost answer: the job has a fresh one when asked again.
 */
export async function downloadGatewayFile(
  download: FileToFetch & { keepOlder?(file: string, newer: string): Promise<void> },
): Promise<void> {
  const { file, medium, signal, keepOlder } = download;
  await unlessRefused(() =>
    putInPlace(file, async (temporary) => {
      await fetchMade({ ...download, file: temporary });
      await checkMedium(temporary, medium);
      signal?.throwIfAborted();
      await keepOlder?.(file, temporary);
    }),
  );
}

interface FileToFetch {
  /** Begins the error texts: "Video". */
  kind: string;
  medium: Medium;
  url: string;
  /** Where it goes. */
  file: string;
  /** The one that has made it. Without it the one in use counts. */
  gateway?: GatewayOfOrder;
  signal?: AbortSignal;
}

/**
 * Fetches what was made, as it comes. The key goes to the gateway's own origin only. What may not be fetched, by its
 * address or its size, ends like a file that is gone.
 */
export async function fetchMade(made: FileToFetch): Promise<void> {
  const { kind, signal, gateway, medium } = made;
  const url = toGatewayContentUrl(made.url);
  const fetchFile = async ({ root, auth }: Pick<Gateway, 'root'> & Partial<Gateway>) => {
    const options = { auth, signal, within: DOWNLOAD_MS, maxBytes: LARGEST[medium], ledBy: root };
    try {
      const response = await openMade(url, root, options);
      if (!response.ok) {
        await response.body?.cancel();
        throw new NotDownloaded(`${kind} download failed (HTTP ${response.status})`, response.status);
      }
      await saveBody(response, made.file);
    } catch (error) {
      const isRefused = error instanceof AddressRefused || error instanceof AnswerTooLarge;
      throw isRefused ? new NotDownloaded(`${kind} download refused: ${error.message}`, GONE) : error;
    }
  };
  if (!URL.canParse(url)) throw new NotDownloaded(`${kind} download refused: Invalid address`, GONE);
  // Elsewhere the key opens nothing: such a file need not wait for an account that is signed out.
  if (gateway && !isGatewayTaskUrl(url) && !isSameOrigin(url, gateway.address)) {
    return fetchFile({ root: gateway.address });
  }
  await withGatewayOfOrder(gateway, fetchFile).catch((error) => {
    throw error instanceof KeyRefused ? new NotDownloaded(error.message, error.status) : error;
  });
}

const GONE = 410;

/**
 * Asks for a file. The gateway may name its own ones by another of its names, or by one that leads nowhere: a service that
 * was never told its address says "localhost". The same path at the address we know has them, and may have the key.
 */
async function openMade(url: string, root: string, options: RequestOptions): Promise<Response> {
  if (!isGatewayTaskUrl(url) || isSameOrigin(url, root)) return request(url, options);
  let failure: unknown;
  try {
    const named = await request(url, options);
    // At "localhost" somebody else may answer.
    if (![401, 403, 404].includes(named.status)) return named;
    await named.body?.cancel();
  } catch (error) {
    if (!(error instanceof AddressRefused || error instanceof NoAnswer)) throw error;
    failure = error;
  }
  const { pathname, search } = new URL(url);
  const known = await request(new URL(pathname + search, root), options);
  if (known.status !== 404 || !(failure instanceof NoAnswer)) return known;
  // Then it was the right name, and its server is only out of reach.
  await known.body?.cancel();
  throw failure;
}

/** A job is paid for: a key or link that is refused now ends nothing. */
async function unlessRefused<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    const { status, message } = error as GatewayError;
    if (error instanceof KeyRefused) throw new ServiceLocked(message, error.name);
    throw status === 401 || status === 403 ? new LostAnswer(message, { cause: error }) : error;
  }
}

function routesOf({ baseUrl, apiKey }: Gateway, model = ''): ProxyRouter {
  const extraHeaders = { 'X-DashScope-Async': 'enable' };
  return new ProxyRouter([
    { endpoint: ENDPOINT, provider: 'newapi', baseUrl, apiKey, model, enabled: true, extraHeaders },
  ]);
}
