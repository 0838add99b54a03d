import { Agent as HttpAgent } from 'node:http';
import { Agent as HttpsAgent } from 'node:https';
import type { Api } from 'grammy';
import { proxyAgentFor } from '../../../platform/network';
import { rememberSecret } from '../../../platform/secrets';
import { serviceConfig } from '../../service-config';

type Signal = NonNullable<Parameters<Api['getMe']>[0]>;

/** More than Telegram takes when it holds a question for messages. */
const LONGEST_ANSWER_S = 45;
/** A flood limit is waited for, within reason. */
const LONGEST_FLOOD_S = 15;

/**
 * What can be asked of Telegram with a bot's token. Of what fails nothing is tried again but what came too fast: the
 * library would wait longer each time, up to an hour.
 */
export async function createBotApi(token: string): Promise<Api> {
  const [{ Api, HttpError }, { autoRetry }] = await Promise.all([
    import('grammy'),
    import('@grammyjs/auto-retry'),
  ]);
  // It is a part of every address.
  rememberSecret(token);
  const apiRoot = serviceConfig().botApiRoot || 'https://api.telegram.org';
  const direct = new (apiRoot.startsWith('https:') ? HttpsAgent : HttpAgent)({ keepAlive: true });
  let agent: HttpAgent = direct;
  const api = new Api(token, {
    apiRoot,
    timeoutSeconds: LONGEST_ANSWER_S,
    baseFetchConfig: { agent: () => agent },
  });
  // Asked for anew each time: a proxy on this machine may be opened and closed while the bot listens.
  api.config.use(async (ask, ...question) => {
    agent = (await proxyAgentFor(apiRoot)) ?? direct;
    return ask(...question).catch((error) => {
      // Else nobody could tell why it is out of reach.
      if (error instanceof HttpError) error.cause = error.error;
      throw error;
    });
  });
  api.config.use(
    autoRetry({
      maxRetryAttempts: 1,
      maxDelaySeconds: LONGEST_FLOOD_S,
      rethrowHttpErrors: true,
      rethrowInternalServerErrors: true,
    }),
  );
  return api;
}

/** The library has its own type for the same thing. */
export function signalOf(signal: AbortSignal): Signal {
  return signal as unknown as Signal;
}
