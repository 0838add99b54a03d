import { messageOf } from '../../../common/errors';
import {
  type ConnectorPlatform,
  type ConnectorSettings,
  mergeConnectorSettings,
} from '../../../common/settings';
import { getSettings } from '../../settings';
import { type ConnectorOutboundMessage, MessageRefused } from '../ConnectorAdapter';
import type { ConnectorBindingStore } from '../ConnectorBindingStore';
import { SENDER_MARK } from '../messageTexts';
import {
  type Audience,
  type ConnectorPushTarget,
  findChatOf,
  listPushTargets,
  withoutTargets,
} from './pushTargets';

const SWITCHES = {
  scheduled_task_completed: 'scheduledTaskCompleted',
  media_task_completed: 'mediaTaskCompleted',
  approval_gate_pending: 'approvalGatePending',
  orchestrator_run_finished: 'orchestratorRunFinished',
} as const satisfies Record<string, keyof ConnectorSettings['push']>;

export type ConnectorPushEvent = keyof typeof SWITCHES;

export interface ConnectorPushPayload {
  /** Whose notice it is; schedules belong to no project. */
  projectId?: string;
  projectTopic?: string;
  eventLabel: string;
  body: string;
}

export interface PushServices {
  bindings: Pick<ConnectorBindingStore, 'listAll'>;
  listConnectedPlatforms(): ConnectorPlatform[];
  send(message: ConnectorOutboundMessage): Promise<void>;
}

/** Tells the people who may talk to the studio what happens there while they are away. */
export class ConnectorPushDispatcher {
  constructor(private readonly services: PushServices) {}

  /**
   * Resolves when everybody whom it concerns has the notice or has failed; a notice is not sent again. Those of `informed`
   * know already. Never rejects.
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
      const audience: Audience = {
        connectors: mergeConnectorSettings(connectors),
        connectedPlatforms: listConnectedPlatforms(),
        bindings: bindings.listAll(),
      };
      const { projectId } = payload;
      const text = formatConnectorPushText(payload);
      const targets = withoutTargets(listPushTargets(audience, projectId), informed);
      const refused = (await Promise.all(targets.map((target) => this.send(target, text)))).flat();
      // What a project tells is for its own chats alone.
      if (projectId) return;
      const chats = refused.flatMap((person) => findChatOf(person, audience) ?? []);
      await Promise.all(withoutTargets(chats, targets).map((chat) => this.send(chat, text)));
    } catch (error) {
      console.warn('[ConnectorPushDispatcher] notice not sent:', messageOf(error));
    }
  }

  /** Answers the target when its platform does not let the bot write there. */
  private async send(target: ConnectorPushTarget, text: string): Promise<ConnectorPushTarget[]> {
    const { platform, chatId } = target;
    try {
      await this.services.send({ ...target, text });
      return [];
    } catch (error) {
      console.warn('[ConnectorPushDispatcher] send failed:', platform, chatId, messageOf(error));
      return error instanceof MessageRefused ? [target] : [];
    }
  }
}

export function formatConnectorPushText({ projectTopic, eventLabel, body }: ConnectorPushPayload): string {
  const project = projectTopic ? [`项目：${projectTopic}`] : [];
  return [SENDER_MARK, ...project, `事件：${eventLabel}`, body].join('\n');
}
