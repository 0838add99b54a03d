/*
 * Sends text messages to Feishu or Lark on behalf of one application and keeps the tenant token
 * that this takes. A message first gets its token, from memory or by a new request, and both
 * requests go through the same private call, which sorts out failures. A numbered refusal by the
 * platform becomes an error with its code; a busy server or an unreadable answer becomes a plain
 * one. Sending relies on that difference to tell a message that is refused for good from a passing
 * trouble.
 */
import { isPlainObject, textOf } from '../../../common/json';
import type { ConnectorSettings } from '../../../common/settings';
import { request } from '../../remote';
import { serviceConfig } from '../../service-config';
import { type ConnectorOutboundMessage, MessageRefused } from '../ConnectorAdapter';

const LONGEST_ANSWER_MS = 20_000;
/** The token is renewed before it ends on its way. */
const RESERVE_MS = 3 * 60_000;

/** Refusals that have nothing to do with the message: too many at once, or a token that has ended. */
const PASSING = [99991400, 99991661, 99991663, 99991664, 99991668, 99991671, 230020];

const ADDRESSES = { feishu: 'https://open.feishu.cn', lark: 'https://open.larksuite.com' };

export interface FeishuApplication {
  appId: string;
  appSecret: string;
  domain: ConnectorSettings['feishu']['domain'];
}

export function openPlatformAddress({ domain }: Pick<FeishuApplication, 'domain'>): string {
  // A configured base address wins over the domain; a domain that the table does not know falls
  // back to Feishu.
  return serviceConfig().openPlatformBaseUrl || ADDRESSES[domain] || ADDRESSES.feishu;
}

class OpenPlatformError extends Error {
  constructor(
    message: string,
    readonly code: number,
  ) {
    super(message);
  }
}

/** What an application asks of the open platform of Feishu and Lark. */
export class OpenPlatform {
  private token: { value: string; until: number } | undefined;

  constructor(private readonly application: FeishuApplication) {}

  /** Also shows whether the platform knows the application. */
  async getToken(): Promise<string> {
    if (this.token && this.token.until > Date.now()) return this.token.value;
    const { appId, appSecret } = this.application;
    const answer = await this.call('auth/v3/tenant_access_token/internal', {
      app_id: appId,
      app_secret: appSecret,
    });
    const value = textOf(answer.tenant_access_token);
    if (!value) throw new Error('The open platform gave no token');
    // With an `expire` of 7200 the token is reused for 7200 − 180 = 7020 seconds. Without one,
    // `until` already lies in the past, so the next call asks for a new token.
    this.token = { value, until: Date.now() + Number(answer.expire ?? 0) * 1000 - RESERVE_MS };
    return value;
  }

  async sendText({ chatId, text, receiveIdType = 'chat_id' }: ConnectorOutboundMessage): Promise<void> {
    const token = await this.getToken();
    const body = { receive_id: chatId, msg_type: 'text', content: JSON.stringify({ text }) };
    try {
      await this.call(`im/v1/messages?receive_id_type=${receiveIdType}`, body, token);
    } catch (error) {
      if (!(error instanceof OpenPlatformError)) throw error;
      // Any refusal drops the token, since it may be the cause; otherwise a token ended early
      // would be sent again until `until`.
      this.token = undefined;
      // Passing codes keep their own error; `MessageRefused` makes the push dispatcher look for
      // another chat.
      throw PASSING.includes(error.code) ? error : new MessageRefused(error.message);
    }
  }

  /** A refusal has a code of its own, whatever the status of the answer. */
  private async call(path: string, body: object, token?: string): Promise<Record<string, unknown>> {
    const address = openPlatformAddress(this.application);
    const response = await request(`${address}/open-apis/${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json; charset=utf-8' },
      body: JSON.stringify(body),
      within: LONGEST_ANSWER_MS,
      auth: token ? { value: `Bearer ${token}`, origin: address } : undefined,
    });
    // Checked before the body is parsed, as such an answer need not hold JSON. The unread body is
    // cancelled to let go of the connection.
    if (response.status >= 500 || response.status === 429) {
      await response.body?.cancel();
      throw new Error(`The open platform answered ${response.status}`);
    }
    const answer: unknown = await response.json();
    if (!isPlainObject(answer) || typeof answer.code !== 'number') {
      throw new Error('The open platform gave no answer that can be read');
    }
    if (answer.code !== 0)
      throw new OpenPlatformError(textOf(answer.msg) || `code ${answer.code}`, answer.code);
    return answer;
  }
}
