/*
 * Tries to sign in to one platform with the data of a request. The platform picks its function in
 * `SIGN_IN`, which throws when something is missing or refused and otherwise gives a label; the
 * function around it turns both outcomes into one answer.
 */
import type { ConnectorTestRequest } from '../../bridge';
import type { ConnectorPlatform } from '../../common/settings';
import { explainFailure } from '../requests';
import { resolveSubmittedSecret } from './credentials';
import { OpenPlatform } from './feishu/OpenPlatform';
import { createBotApi, signalOf } from './telegram/createBotApi';

const LONGEST_TEST_MS = 20_000;

export type ConnectorTestAnswer = { ok: true; label: string } | { ok: false; error: string };

/** Whether a platform lets the studio in. Never rejects, and saves nothing. */
export async function testConnectorPlatform(request: ConnectorTestRequest): Promise<ConnectorTestAnswer> {
  try {
    // A platform without an entry would throw here as well, inside the `try`, and so become a
    // failed answer.
    return { ok: true, label: await SIGN_IN[request.platform](request) };
  } catch (error) {
    return { ok: false, error: explainFailure(error, 'Platform test failed') };
  }
}

/** Each answers the name under which the studio is known there. */
const SIGN_IN: Record<ConnectorPlatform, (request: ConnectorTestRequest) => Promise<string>> = {
  async feishu({ feishu }) {
    const appId = feishu?.appId.trim();
    const appSecret = await resolveSubmittedSecret('feishu', feishu?.appSecret);
    if (!appId || !appSecret) throw new Error('Feishu app ID and secret required');
    // Only success counts: a token is handed out when ID and secret fit together, and is then
    // dropped.
    await new OpenPlatform({ appId, appSecret, domain: feishu?.domain ?? 'feishu' }).getToken();
    return appId;
  },
  async telegram({ telegram }) {
    const token = await resolveSubmittedSecret('telegram', telegram?.botToken);
    if (!token) throw new Error('Telegram bot token required');
    const api = await createBotApi(token);
    const bot = await api.getMe(signalOf(AbortSignal.timeout(LONGEST_TEST_MS)));
    return bot.username ?? String(bot.id);
  },
};
