import type { ChatMessage } from '../../common/chat';
import { messageOf } from '../../common/errors';
import { CONNECTOR_PLATFORMS, type ConnectorPlatform } from '../../common/settings';
import type { ChatServices } from '../chat';
import { explainFailure } from '../requests';
import { type ConnectorOutboundMessage, MessageRefused } from './ConnectorAdapter';
import { extractConnectorSummary, FAILED, SENDER_MARK, truncateForPlatform } from './messageTexts';
import type { OwedReplies, OwedReply } from './OwedReplies';
import { readProjectName } from './readProjectName';

const RESTARTED = `${SENDER_MARK} 程序重新启动过，这条消息没有处理完，请重新发送。`;
const ABORTED = `${SENDER_MARK} 任务已中止`;

/** The pause after a failed delivery doubles: a platform that takes a text and does not say so would show it each time. */
const FIRST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 3600_000;

export interface ReplyServices {
  owed: OwedReplies;
  chats: Pick<ChatServices, 'chat' | 'runs'>;
  isConnected(platform: ConnectorPlatform): boolean;
  send(message: ConnectorOutboundMessage): Promise<void>;
}

/** Brings the answers of the orchestrator back to the chats that asked. */
export class ConnectorReplyCollector {
  /** Messages that the run queue does not have yet. */
  private readonly onTheirWay = new Set<string>();
  private readonly deliveries = new Map<ConnectorPlatform, Promise<void>>();
  private readonly pauses = new Map<ConnectorPlatform, { length: number; until: number }>();

  constructor(private readonly services: ReplyServices) {}

  /** What the last end of the program cut off is not taken up. Runs that wait for the user go on when they get their answer. */
  restore(): void {
    this.settle((reply) => (!reply || reply.isInterrupted ? RESTARTED : toReplyText(reply)));
  }

  /**
   * Puts a message into the run queue, and owes its chat a reply from before that on. Answers false for one that was
   * taken on before, and for one that the queue refuses, whose reply is the reason.
   */
  async track(reply: OwedReply, enqueue: () => Promise<unknown>): Promise<boolean> {
    const { assistantMessageId } = reply;
    if (!this.services.owed.add(reply)) return false;
    this.onTheirWay.add(assistantMessageId);
    try {
      await enqueue();
      return true;
    } catch (error) {
      console.warn('[ConnectorService] message not queued:', messageOf(error));
      this.services.owed.setText(assistantMessageId, `${FAILED}：${explainFailure(error)}`);
      return false;
    } finally {
      this.onTheirWay.delete(assistantMessageId);
    }
  }

  /** Looks which replies are complete, and sends them. What is stored decides, so that no end of a run can be missed. */
  refresh(): void {
    this.settle(toReplyText);
    for (const platform of CONNECTOR_PLATFORMS) void this.deliver(platform);
  }

  /** A platform that was away is back. */
  resume(platform: ConnectorPlatform): void {
    this.pauses.delete(platform);
    this.refresh();
  }

  /** Each chat with work in this project hears once that it waits for an answer at the desk. Answers who hears it now. */
  tellWaiting(projectId: string): OwedReply[] {
    const untold = this.services.owed.takeUntold(projectId);
    for (const platform of new Set(untold.map(({ platform }) => platform))) void this.deliver(platform);
    return untold;
  }

  private settle(toText: (reply: ChatMessage | undefined) => string): void {
    const { owed, chats } = this.services;
    for (const { assistantMessageId, platform } of owed.listOpen()) {
      if (this.onTheirWay.has(assistantMessageId) || chats.runs.isOpen(assistantMessageId)) continue;
      const text = toText(chats.chat.sessions.findMessage(assistantMessageId));
      owed.setText(assistantMessageId, truncateForPlatform(text, platform));
    }
  }

  /** One after the other, until a platform has taken or refused them all. Never rejects. */
  private deliver(platform: ConnectorPlatform): Promise<void> {
    const current = this.deliveries.get(platform);
    if (current) return current;
    const { length = FIRST_PAUSE_MS, until = 0 } = this.pauses.get(platform) ?? {};
    if (Date.now() < until) return Promise.resolve();
    const delivery = this.deliverAll(platform)
      .then(
        () => this.pauses.delete(platform),
        (error) => {
          console.warn('[ConnectorService] reply failed:', messageOf(error));
          this.pauses.set(platform, {
            length: Math.min(length * 2, LONGEST_PAUSE_MS),
            until: Date.now() + length,
          });
        },
      )
      .then(() => void this.deliveries.delete(platform));
    this.deliveries.set(platform, delivery);
    return delivery;
  }

  private async deliverAll(platform: ConnectorPlatform): Promise<void> {
    const { owed, isConnected } = this.services;
    while (isConnected(platform)) {
      const next = owed.nextToDeliver(platform);
      if (!next) return;
      const { assistantMessageId, text } = next;
      if (text !== null) {
        await this.send(next, text);
        owed.setDelivered(assistantMessageId);
      } else if (this.services.chats.runs.getState(next.projectId).phase === 'awaiting_user') {
        const name = await readProjectName(next.projectId);
        await this.send(next, `${SENDER_MARK} 「${name}」需要你的确认，请打开项目继续操作`);
        owed.setWaiting(assistantMessageId, 'told');
      } else {
        // Answered before the platform was back.
        owed.setWaiting(assistantMessageId, 'untold');
      }
    }
  }

  /** Fails only when it may be tried again. */
  private async send({ platform, chatId, messageId }: OwedReply, text: string): Promise<void> {
    await this.services.send({ platform, chatId, text, replyToMessageId: messageId }).catch((error) => {
      if (!(error instanceof MessageRefused)) throw error;
      console.warn('[ConnectorService] reply refused:', error.message);
    });
  }
}

/** How it ended stands first: a long reply is cut at its end. */
function toReplyText(reply: ChatMessage | undefined): string {
  if (!reply) return ABORTED;
  const summary = extractConnectorSummary(reply);
  const hasFailed = !summary || reply.parts?.some(({ type }) => type === 'error');
  const ending = reply.isInterrupted ? ABORTED : hasFailed ? FAILED : '';
  return [ending, summary].filter(Boolean).join('\n\n');
}
