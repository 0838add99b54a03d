import { setTimeout as sleep } from 'node:timers/promises';
import { type Answer, Double, gate, type RecordedRequest } from '../kit';

interface Written {
  text: string;
  /** Anna, unless somebody else writes. */
  from?: { id: number; first_name: string; last_name?: string };
  /** The chat with its sender, unless it is a group. */
  chat?: { id: number; title?: string; first_name?: string };
  /** For one that is handed over again. */
  messageId?: number;
  /** What else Telegram says of it: that it was forwarded, or written in the name of a group. */
  more?: object;
}

/** Telegram's Bot API, with one bot and whoever writes to it. */
export class TelegramDouble extends Double {
  readonly token = '7310042:AAHarbourLightsAndFogSignals';
  readonly anna = { id: 4711, first_name: 'Anna' };
  /** Told of every text that the bot writes. */
  onText: (text: string) => void = () => undefined;

  private updates: { update_id: number; message: object }[] = [];
  private lastUpdate = 0;
  private readonly lastMessages = new Map<number, number>();
  private written = gate();
  /** Only the latest question for messages is answered. */
  private asking: ((answer: Answer) => void) | undefined;

  constructor() {
    super('telegram');
    this.secrets.push({ name: 'bot token', value: this.token });
    this.controls.write = (message: Written) => void this.write(message);
    this.route('POST', '/bot([^/]+)/(\\w+)', (request, [token, method = '']) =>
      token === this.token ? this.call(method, request) : refuse(401, 'Unauthorized'),
    );
  }

  /** Somebody writes to the bot. Answers the number of the message in its chat. */
  write({
    text,
    from = this.anna,
    chat = from,
    more,
    messageId = this.nextMessage(chat.id),
  }: Written): number {
    this.updates.push({
      update_id: ++this.lastUpdate,
      message: { message_id: messageId, date: Math.floor(Date.now() / 1000), text, from, chat, ...more },
    });
    this.written.open();
    return messageId;
  }

  private nextMessage(chatId: number): number {
    const next = (this.lastMessages.get(chatId) ?? 0) + 1;
    this.lastMessages.set(chatId, next);
    return next;
  }

  /** What the bot has written into a chat, by default the one with Anna. */
  texts(chatId = this.anna.id): string[] {
    return this.seen({ path: /\/sendMessage$/, body: { chat_id: String(chatId) } })
      .filter(({ endTime, hungUp }) => endTime && !hungUp)
      .map(({ json }) => (json as { text: string }).text);
  }

  /** The line to Telegram breaks, until it is back. */
  leave(): void {
    this.disturb = () => ({ reset: true });
    this.asking?.({ reset: true });
  }

  comeBack(): void {
    this.disturb = () => undefined;
  }

  private call(method: string, { json }: RecordedRequest): Answer | Promise<Answer> {
    const args = (json ?? {}) as { offset?: number; timeout?: number; text?: string };
    if (method === 'getMe')
      return take({ id: 7310042, is_bot: true, first_name: 'Harbour', username: 'harbour_bot' });
    if (method === 'deleteWebhook') return take(true);
    if (method === 'getUpdates') return this.listen(args);
    if (method !== 'sendMessage') return refuse(404, 'Not Found');
    if (!args.text) return refuse(400, 'Bad Request: message text is empty');
    if (args.text.length > 4096) return refuse(400, 'Bad Request: message is too long');
    this.onText(args.text);
    return take({ message_id: 1 });
  }

  private async listen({ offset = 0, timeout = 0 }: { offset?: number; timeout?: number }): Promise<Answer> {
    this.asking?.(refuse(409, 'Conflict: terminated by other getUpdates request'));
    this.updates = this.updates.filter(({ update_id }) => update_id >= offset);
    if (this.updates.length > 0 || timeout === 0) return take(this.updates);
    const late = new AbortController();
    this.written = gate();
    const end = await Promise.race([
      new Promise<Answer>((resolve) => {
        this.asking = resolve;
      }),
      this.written.opened,
      sleep(timeout * 1000, undefined, { signal: late.signal, ref: false }),
    ]);
    late.abort();
    this.asking = undefined;
    return end ?? take(this.updates);
  }
}

function take(result: unknown): Answer {
  return { json: { ok: true, result } };
}

function refuse(code: number, description: string): Answer {
  return { status: code, json: { ok: false, error_code: code, description } };
}
