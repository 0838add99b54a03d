/*
 * Answers a window's requests to rewrite a prompt and to cancel a rewrite. Both channels use one
 * runner, because a cancel must find its rewrite in the same map of running ones. A request is
 * checked first and then runs under two signals, one for being replaced or cancelled and one for
 * lateness, which together decide how a failure is reported. A failed rewrite comes back as an
 * answer with a code, not as a rejection.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS } from '../../../bridge';
import { QUORVEL_STUDIO_MODES } from '../../../common/generation';
import type { Requester } from '../../../platform/desktop';
import { afterAwake } from '../../../platform/network';
import { explainFailure, registerIpcHandlerWithSender } from '../../requests';
import { enhanceQuorvelPrompt } from './enhanceQuorvelPrompt';

type Ask = AskOf<'quorvel.enhancePrompt'>;
type Answer = AnswerOf<'quorvel.enhancePrompt'>;

const ENHANCE_TIMEOUT_MS = 60_000;
const UUID_V4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

export function registerQuorvelHandlers(): void {
  const { enhancePrompt, cancelEnhance } = IPC_CHANNELS.quorvel;
  const runner = createEnhanceRunner(enhanceQuorvelPrompt);
  registerIpcHandlerWithSender(enhancePrompt, runner.run);
  registerIpcHandlerWithSender(cancelEnhance, runner.cancel);
}

/** At most one rewrite runs for each id of a window: a second one ends the first. */
export function createEnhanceRunner(
  enhance: (request: Ask, signal: AbortSignal) => Promise<string>,
  timeoutMs = ENHANCE_TIMEOUT_MS,
) {
  const running = new Map<string, AbortController>();
  // The window is part of the key, so two windows that use the same id do not end each other's
  // rewrites.
  const keyOf = ({ id }: Pick<Requester, 'id'>, clientRequestId: string) => `${id}:${clientRequestId}`;

  return {
    async run(request: Ask, window: Pick<Requester, 'id'>): Promise<Answer> {
      const fault = faultOf(request);
      if (fault) return { ok: false, error: fault, code: 'invalid' };
      const key = keyOf(window, request.clientRequestId);
      // The abort only signals. The older run cleans up later, when its promise has settled, and
      // by then the map holds the newer handle.
      running.get(key)?.abort();
      const handle = new AbortController();
      running.set(key, handle);
      // A controller of its own lets failureOf tell lateness from a cancel.
      const late = new AbortController();
      const endLimit = afterAwake(timeoutMs, () => late.abort());
      try {
        return { ok: true, prompt: await enhance(request, AbortSignal.any([handle.signal, late.signal])) };
      } catch (error) {
        return failureOf(error, handle.signal, late.signal);
      } finally {
        endLimit();
        // A replaced run must not remove its successor's entry, or a cancel would no longer find
        // the newer run.
        if (running.get(key) === handle) running.delete(key);
      }
    },
    cancel({ clientRequestId }: AskOf<'quorvel.cancelEnhance'>, window: Pick<Requester, 'id'>): { ok: true } {
      // Cancelling an id that is not running does nothing and still answers ok. The entry is
      // removed by the run itself.
      running.get(keyOf(window, clientRequestId))?.abort();
      return { ok: true };
    },
  };
}

function faultOf(request: Ask): string | undefined {
  // A null request becomes an empty object and is refused for its id instead of throwing here.
  const { clientRequestId, mode, prompt, imageAssetUrls } = request ?? {};
  if (typeof clientRequestId !== 'string' || !UUID_V4.test(clientRequestId)) {
    return 'clientRequestId must be a UUID v4';
  }
  if (!QUORVEL_STUDIO_MODES.includes(mode)) return 'Invalid mode';
  if (typeof prompt !== 'string' || !prompt.trim()) return 'Empty prompt';
  return Array.isArray(imageAssetUrls) ? undefined : 'imageAssetUrls must be an array';
}

function failureOf(error: unknown, ended: AbortSignal, late: AbortSignal): Answer {
  const name = error instanceof Error ? error.name : '';
  // A cancel outranks lateness when both have happened. A TimeoutError from within the rewrite
  // counts as late even before this limit is reached.
  if (!ended.aborted && (late.aborted || name === 'TimeoutError')) {
    return { ok: false, error: 'Enhancement timed out', code: 'timeout' };
  }
  if (ended.aborted || name === 'AbortError') {
    return { ok: false, error: 'Enhancement aborted', code: 'aborted' };
  }
  console.error('[quorvel-pe]', error);
  return { ok: false, error: explainFailure(error), code: 'invalid' };
}
