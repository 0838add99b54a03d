import { messageOf } from '../../../common/errors';
import {
  type ConnectorPlatform,
  type ConnectorSettings,
  mergeConnectorSettings,
} from '../../../common/settings';
import { getSettings } from '../../settings';
import type { ConnectorOutboundMessage } from '../ConnectorAdapter';
import type { ConnectorBinding, ConnectorBindingStore } from '../ConnectorBindingStore';
import { SENDER_MARK } from '../messageTexts';

const SWITCHES = {
  scheduled_task_completed: 'scheduledTaskCompleted',
  media_task_completed: 'mediaTaskCompleted',
  approval_gate_pending: 'approvalGatePending',
  orchestrator_run_finished: 'orchestratorRunFinished',
} as const satisfies Record<string, keyof ConnectorSettings['push']>;

export type ConnectorPushEvent = keyof typeof SWITCHES;

export interface ConnectorPushPayload {
  projectTopic?: string;
  eventLabel: string;
  body: string;
}

export type ConnectorPushTarget = Required<
  Pick<ConnectorOutboundMessage, 'platform' | 'chatId' | 'receiveIdType'>
>;

export interface PushServices {
  bindings: Pick<ConnectorBindingStore, 'listAll'>;
  listConnectedPlatforms(): ConnectorPlatform[];
  send(message: ConnectorOutboundMessage): Promise<void>;
}

/** Tells the people who may talk to the studio what happens there while they are away. */
export class ConnectorPushDispatcher {
  constructor(private readonly services: PushServices) {}

  /**
   * Resolves when every chat has the notice or has failed; a notice is not sent again. Chats of `informed` know already.
   * Never rejects.
   */
  async dispatch(
    event: ConnectorPushEvent,
    payload: ConnectorPushPayload,
    informed: readonly ConnectorPushTarget[] = [],
  ): Promise<void> {
    try {
      const { connectors } = await getSettings();
      // Nobody has set the connectors up yet.
      if (!connectors || !mergeConnectorSettings(connectors).push[SWITCHES[event]]) return;
      const { bindings, listConnectedPlatforms } = this.services;
      const known = new Set(informed.map(pushTargetKey));
      const targets = collectGlobalPushTargets({
        connectors: mergeConnectorSettings(connectors),
        connectedPlatforms: listConnectedPlatforms(),
        bindings: bindings.listAll(),
      }).filter((target) => !known.has(pushTargetKey(target)));
      const text = formatConnectorPushText(payload);
      await Promise.all(targets.map((target) => this.send(target, text)));
    } catch (error) {
      console.warn('[ConnectorPushDispatcher] notice not sent:', messageOf(error));
    }
  }

  private async send(target: ConnectorPushTarget, text: string): Promise<void> {
    const { platform, chatId } = target;
    await this.services
      .send({ ...target, text })
      .catch((error) =>
        console.warn('[ConnectorPushDispatcher] send failed:', platform, chatId, messageOf(error)),
      );
  }
}

/** Everybody on the lists of the connected platforms, then the bound chats that want notices; each once. */
export function collectGlobalPushTargets(facts: {
  connectors: ConnectorSettings;
  connectedPlatforms: ConnectorPlatform[];
  bindings: ConnectorBinding[];
}): ConnectorPushTarget[] {
  const { connectors, connectedPlatforms, bindings } = facts;
  const people = connectedPlatforms.flatMap((platform) =>
    connectors.allowlist[platform]
      .map((id) => id.trim())
      .filter(Boolean)
      .map((chatId): ConnectorPushTarget => toPerson(platform, chatId)),
  );
  const chats = bindings
    .filter(({ pushEnabled, platform }) => pushEnabled && connectedPlatforms.includes(platform))
    .map(({ platform, chatId }): ConnectorPushTarget => ({ platform, chatId, receiveIdType: 'chat_id' }));
  const targets = new Map<string, ConnectorPushTarget>();
  for (const target of [...people, ...chats]) {
    const key = pushTargetKey(target);
    if (!targets.has(key)) targets.set(key, target);
  }
  return [...targets.values()];
}

/** On Telegram the chat with a person has the person's id. */
export function toPerson(platform: ConnectorPlatform, id: string): ConnectorPushTarget {
  return { platform, chatId: id, receiveIdType: platform === 'feishu' ? 'open_id' : 'chat_id' };
}

export function formatConnectorPushText({ projectTopic, eventLabel, body }: ConnectorPushPayload): string {
  const project = projectTopic ? [`项目：${projectTopic}`] : [];
  return [SENDER_MARK, ...project, `事件：${eventLabel}`, body].join('\n');
}

function pushTargetKey({ platform, chatId, receiveIdType }: ConnectorPushTarget): string {
  return `${platform}:${receiveIdType}:${chatId}`;
}
