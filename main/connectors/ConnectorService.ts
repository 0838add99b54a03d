/*
 * Wires the connector parts together and gives the rest of the program one entry to them. Inbound
 * messages go from the connections to the inbox, which queues work and notes a reply as owed.
 * Finished or waiting runs, status changes and a timer then make the reply collector send what is
 * due, while the push dispatcher sends its notices over the same connections. start() has to come
 * before any message is dealt with, for it creates the reply table and registers the listeners;
 * the function it answers ends them. Settings are stored before a platform is reloaded, because a
 * reload reads what is stored.
 */
import {
  CONNECTOR_SECRET_FIELDS,
  type ConnectorSecrets,
  type ConnectorStatusSnapshot,
  type ConnectorSwitchAnswer,
  type ConnectorTestPushAnswer,
  toConnectorTest,
  type UnauthorizedSender,
} from '../../bridge';
import { messageOf } from '../../common/errors';
import {
  CONNECTOR_PLATFORMS,
  type ConnectorPlatform,
  type ConnectorSettings,
  mergeConnectorSettings,
  previewOfKey,
} from '../../common/settings';
import type { Database } from '../../platform/database';
import type { WorkflowRuns } from '../agents';
import type { ChatServices } from '../chat';
import { updateSettings } from '../settings';
import type { ConnectorOutboundMessage } from './ConnectorAdapter';
import { ConnectorBindingStore } from './ConnectorBindingStore';
import { ConnectorConnections } from './ConnectorConnections';
import { ConnectorInbox } from './ConnectorInbox';
import { ConnectorReplyCollector } from './ConnectorReplyCollector';
import { getConnectorSecret, saveConnectorSecret } from './credentials';
import { OwedReplies, type OwedReply } from './OwedReplies';
import { ConnectorPushDispatcher, formatConnectorPushText } from './push/ConnectorPushDispatcher';
import { pushAwaitingUser, pushRunFinished } from './push/pushRunNotices';
import { type ConnectorPushTarget, listAllPushTargets, toPerson } from './push/pushTargets';
import { registerConnectorPushHooks } from './push/registerConnectorPushHooks';
import { readConnectors } from './readConnectors';
import { testConnectorPlatform } from './testConnectorPlatform';

/**
 * Also the pace of retries: the tick calls refresh(), which tries a failed delivery again once its
 * pause is over.
 */
const HEALTH_PROBE_INTERVAL_MS = 5000;

export interface ConnectorServices {
  database: Database;
  chats: Pick<ChatServices, 'chat' | 'runs'>;
  workflowRuns: Pick<WorkflowRuns, 'suspendProject'>;
}

/** Lets the user talk to the orchestrator from chat programs, and tells there what happens in the studio. */
export class ConnectorService {
  /**
   * Field initializers run before the constructor body, so the inbox does not exist yet here. The
   * arrow function looks it up only when a message arrives.
   */
  private readonly connections = new ConnectorConnections((message) => this.inbox.handleInbound(message));
  private readonly bindings: ConnectorBindingStore;
  private readonly owed: OwedReplies;
  private readonly replies: ConnectorReplyCollector;
  private readonly inbox: ConnectorInbox;
  private readonly push: ConnectorPushDispatcher;

  constructor(private readonly services: ConnectorServices) {
    const { database, chats } = services;
    const { connections } = this;
    const send = (message: ConnectorOutboundMessage) => connections.send(message);
    this.bindings = new ConnectorBindingStore(database);
    this.owed = new OwedReplies(database);
    this.replies = new ConnectorReplyCollector({
      owed: this.owed,
      chats,
      // Goes by the status that the last probe found and does not ask the platform itself.
      isConnected: (platform) => connections.getStatus(platform) === 'connected',
      send,
    });
    this.inbox = new ConnectorInbox({
      runs: chats.runs,
      bindings: this.bindings,
      replies: this.replies,
      // Wrapped because the inbox takes say out of its services and calls it on its own; the bare
      // method would lose its this.
      say: (message, text) => connections.say(message, text),
      pauseWorkflows: (projectId) => services.workflowRuns.suspendProject(projectId),
    });
    this.push = new ConnectorPushDispatcher({
      bindings: this.bindings,
      listConnectedPlatforms: () => connections.listConnected(),
      send,
    });
  }

  /**
   * For the end of the program's start, when everything that a message may set going is there. Waits for no platform.
   * Answers the way to stop.
   */
  start(): () => Promise<void> {
    const { connections, owed, replies, push } = this;
    const { runs, chat } = this.services.chats;
    this.bindings.migrate();
    this.owed.migrate();
    // Needs the table from migrate(), and comes before the platforms connect: whatever is open now
    // was left by the last session, while a run aborted later must not be reported as cut off by a
    // restart. This only writes the texts; they go out once a platform is connected.
    replies.restore();
    const ends = [
      runs.onRunFinished((event) => {
        replies.refresh();
        // Still found after refresh(), since a delivered row keeps its place in the table and only
        // its text is emptied.
        const asked = owed.find(event.assistantMessageId);
        void pushRunFinished(push, chat, event, asked ? toTargets(asked) : []);
      }),
      runs.onAwaitingUser((projectId) => {
        // Holds just the replies whose chats had not been told yet. A second call during the same
        // wait gets an empty list, because the first one marked them as owed.
        const told = replies.tellWaiting(projectId);
        void pushAwaitingUser(push, projectId, told.flatMap(toTargets));
      }),
      connections.onStatusChanged((platform, status) => {
        // Drops the pause left by failed deliveries, which may have grown to an hour, so that owed
        // replies go out at once.
        if (status === 'connected') replies.resume(platform);
      }),
      registerConnectorPushHooks(push),
    ];
    // Comes after the listeners are registered, so that the first change to connected is not
    // missed. Not awaited, and it never rejects.
    void connections.reloadAll();
    let isOver = false;
    // A tick does not wait for the one before. If a platform takes longer than the interval, later
    // ticks join the running probe instead of starting another.
    const probe = setInterval(async () => {
      await connections.probeAll();
      // A platform may answer after the database has been closed.
      if (!isOver) replies.refresh();
    }, HEALTH_PROBE_INTERVAL_MS);
    return async () => {
      // Set before anything is awaited: clearing the interval does not stop a tick that is already
      // waiting for its probe.
      isOver = true;
      clearInterval(probe);
      for (const end of ends) end();
      await connections.stop();
    };
  }

  /** Told at each change of a platform's status. Answers the way to end it. */
  onStatusChanged(listener: () => void): () => void {
    return this.connections.onStatusChanged(listener);
  }

  countConnected(): number {
    return this.connections.listConnected().length;
  }

  async getStatusSnapshot(): Promise<ConnectorStatusSnapshot> {
    const credentialPreviews: ConnectorStatusSnapshot['credentialPreviews'] = {};
    for (const platform of CONNECTOR_PLATFORMS) {
      const secret = await getConnectorSecret(platform);
      // Only a preview leaves this method, never the secret; a platform without one has no entry.
      if (secret) credentialPreviews[platform] = previewOfKey(secret);
    }
    const status = (platform: ConnectorPlatform) => this.connections.getStatus(platform);
    return {
      platforms: CONNECTOR_PLATFORMS.map((platform) => ({ platform, status: status(platform) })),
      bindingCount: this.bindings.listAll().length,
      credentialPreviews,
    };
  }

  listRecentUnauthorized(): UnauthorizedSender[] {
    return this.inbox.listRecentUnauthorized();
  }

  /** Stores the whole block and the secrets that were typed anew, and connects with them. */
  async saveConnectorSettings(connectors: ConnectorSettings, secrets: ConnectorSecrets): Promise<void> {
    const next = mergeConnectorSettings(connectors);
    for (const platform of CONNECTOR_PLATFORMS) {
      const typed = secrets[CONNECTOR_SECRET_FIELDS[platform]];
      // The flag is only ever raised here. When no secret was saved, it stays as the merged
      // settings have it.
      if (await saveConnectorSecret(platform, typed)) next[platform].credentialsConfigured = true;
    }
    await updateSettings((settings) => ({ ...settings, connectors: next }));
    // Every platform is reloaded, even one whose settings did not change, and each reload stops
    // the adapter first.
    for (const platform of CONNECTOR_PLATFORMS) await this.connections.reload(platform);
  }

  /** A platform stays switched on only when it lets the studio in, and its connection stands within 20 seconds. */
  async setPlatformEnabled(request: {
    platform: ConnectorPlatform;
    enabled: boolean;
    connectors: ConnectorSettings;
    secrets: ConnectorSecrets;
  }): Promise<ConnectorSwitchAnswer> {
    const { platform, enabled, secrets } = request;
    const connectors = mergeConnectorSettings(request.connectors);
    connectors[platform].enabled = enabled;
    if (enabled) {
      const typed = secrets[CONNECTOR_SECRET_FIELDS[platform]];
      // Tested before anything is stored, so a refusal leaves settings, secrets and connections as
      // they were.
      const test = await testConnectorPlatform(toConnectorTest(platform, connectors, typed));
      if (!test.ok) return { ok: false, status: 'disconnected', error: test.error };
    }
    // Stores the whole block, not just the switch. When switching off, the reload in it stops the
    // adapter and does not start it again.
    await this.saveConnectorSettings(connectors, secrets);
    if (!enabled) return { ok: true, status: 'disconnected' };

    const status = await this.connections.waitUntilConnected(platform);
    if (status === 'connected') return { ok: true, status };
    // Starts from what is stored now, not from the block saved above, since up to 20 seconds have
    // passed and other changes may have come in. Only the switch goes back; the typed secret and
    // the other fields stay stored.
    await updateSettings((settings) => {
      const stored = mergeConnectorSettings(settings.connectors);
      stored[platform].enabled = false;
      return { ...settings, connectors: stored };
    });
    await this.connections.reload(platform);
    // Carries the status from the wait, not the one after the reload. Anything but 'error' here
    // means that the time ran out.
    return { ok: false, status, error: status === 'error' ? 'Connection failed' : 'Connection timed out' };
  }

  /** Sends a notice to everybody whom one could reach, whatever the switches say. */
  async testPush(
    given?: ConnectorSettings,
    platforms: ConnectorPlatform[] = [],
  ): Promise<ConnectorTestPushAnswer> {
    // Given settings are used for this test only and are not stored.
    const connectors = given ? mergeConnectorSettings(given) : await readConnectors();
    const connectedPlatforms = this.connections.listConnected(platforms);
    const bindings = this.bindings.listAll();
    const targets = listAllPushTargets({ connectors, connectedPlatforms, bindings });
    if (targets.length === 0) {
      // Tells apart the two reasons for having no target: no asked platform is connected, or one
      // is but there is nobody on it to reach.
      const error = connectedPlatforms.length === 0 ? 'NO_CONNECTED_PLATFORM' : 'NO_ALLOWLIST';
      return { ok: false, sentCount: 0, error };
    }

    const text = formatConnectorPushText({
      eventLabel: '测试推送',
      body: '这是一条来自 Tessaloom 的测试消息。如果你收到此消息，说明推送配置正常。',
    });
    const faults: string[] = [];
    // One after the other; a failed target is noted and the rest still get their message.
    for (const target of targets) {
      await this.connections
        .send({ ...target, text })
        .catch((error) => faults.push(messageOf(error, `${target.platform} send failed`)));
    }
    const sentCount = targets.length - faults.length;
    // One success is enough for ok. With 3 targets and 1 fault, sentCount is 2, ok is true and
    // error still holds that fault; with 3 faults, ok is false.
    return { ok: sentCount > 0, sentCount, error: faults.join('; ') || undefined };
  }
}

/** Where a notice would reach the one who asked: in the chat itself, and as a person. */
function toTargets({ platform, chatId, senderId }: OwedReply): ConnectorPushTarget[] {
  // Both are given for a private chat too; nothing here checks whether they lead to the same
  // place.
  return [{ platform, chatId, receiveIdType: 'chat_id' }, toPerson(platform, senderId)];
}
