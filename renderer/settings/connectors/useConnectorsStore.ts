/*
 * Holds the live status of the chat programs, the refused senders and everything typed but not
 * saved. Both saving and switching take the draft as it is at that moment, send it with the merged
 * settings, and on success reload the stored settings before trimming the draft. Text typed while
 * a request was under way therefore survives. Stored settings stay in the settings store; this one
 * keeps only what lies on top of them.
 */
import { create } from 'zustand';
import type {
  ConnectorPlatformStatus,
  ConnectorStatusSnapshot,
  ConnectorSwitchAnswer,
  UnauthorizedSender,
} from '../../../bridge';
import { messageOf } from '../../../common/errors';
import {
  CONNECTOR_PLATFORMS,
  type ConnectorPlatform,
  type ConnectorSettings,
  mergeConnectorSettings,
} from '../../../common/settings';
import { dataOf, useSettingsStore } from '../../stores';
import {
  type ConnectorDraft,
  draftSince,
  EMPTY_CONNECTOR_DRAFT,
  resolvePendingSecrets,
  withDraftedAllowlists,
} from './connectorDraft';

interface Facts {
  status: ConnectorStatusSnapshot | null;
  /** Who wrote to the studio and may not, newest first. */
  unauthorized: UnauthorizedSender[];
  draft: ConnectorDraft;
  /** Switches that were pressed, and are not stored yet. */
  switching: Partial<Record<ConnectorPlatform, boolean>>;
}

interface Verbs {
  loadStatus(): Promise<void>;
  loadUnauthorized(): Promise<void>;
  /** Answers the way to end it. */
  subscribeStatus(): () => void;
  typeAllowlist(platform: ConnectorPlatform, text: string): void;
  typeSecret(platform: ConnectorPlatform, text: string): void;
  /** For a page that is left: what was typed there goes with it. */
  forgetDraft(): void;
  /** The settings as the page shows them, saved or not. */
  buildConnectorsForSave(connectors: ConnectorSettings | undefined): ConnectorSettings;
  /** Throws when they are not stored; everything typed stays then. */
  saveSettings(connectors: ConnectorSettings | undefined): Promise<void>;
  /** Tells in its answer, too, why it could not be done. */
  setPlatformEnabled(
    platform: ConnectorPlatform,
    enabled: boolean,
    connectors: ConnectorSettings | undefined,
  ): Promise<ConnectorSwitchAnswer>;
}

/** The chat programs, as the settings page shows them. */
export const useConnectorsStore = create<Facts & Verbs>((set, get) => {
  /** After what was sent is stored: the page shows that, and what was typed since. */
  async function takeStored(sent: ConnectorDraft): Promise<void> {
    // Reload first: if the draft went before the new settings arrived, the page would fall back to
    // the old stored values for a moment.
    await useSettingsStore.getState().loadSettings();
    // The draft is read again here, not taken from before the wait. If "ab" was sent and the box
    // now holds "abc", "abc" stays; if it still holds "ab", the entry goes.
    set(({ draft }) => ({ draft: draftSince(draft, sent) }));
  }

  return {
    status: null,
    unauthorized: [],
    draft: EMPTY_CONNECTOR_DRAFT,
    switching: {},

    async loadStatus() {
      // A rejected call becomes undefined, so a failure of either kind leaves the last known
      // status in place.
      const answer = await appBridge.connector.getStatus().catch(() => undefined);
      if (answer?.success) set({ status: answer.data });
    },
    async loadUnauthorized() {
      const answer = await appBridge.connector.listRecentUnauthorized().catch(() => undefined);
      if (answer?.success) set({ unauthorized: answer.data.senders });
    },
    subscribeStatus: () =>
      appBridge.connector.onStatusChanged((changed) =>
        set(({ status }) => {
          // A change can arrive before the first snapshot; it then starts from an empty one with
          // no bindings.
          const { platforms, ...others } = status ?? { platforms: [], bindingCount: 0 };
          const isKnown = platforms.some(({ platform }) => platform === changed.platform);
          // A known platform is replaced at its own position, so the order holds; an unknown one
          // goes to the end.
          const next = isKnown
            ? platforms.map((one) => (one.platform === changed.platform ? changed : one))
            : [...platforms, changed];
          return { status: { ...others, platforms: next } };
        }),
      ),

    // An emptied box is kept as an empty string, which differs from a missing entry: it is read as
    // an empty list and not as the stored one.
    typeAllowlist: (platform, text) =>
      set(({ draft }) => ({ draft: { ...draft, allowlist: { ...draft.allowlist, [platform]: text } } })),
    typeSecret: (platform, text) =>
      set(({ draft }) => ({ draft: { ...draft, secrets: { ...draft.secrets, [platform]: text } } })),
    forgetDraft: () => set({ draft: EMPTY_CONNECTOR_DRAFT }),

    buildConnectorsForSave(connectors) {
      const { draft, switching } = get();
      const shown = withDraftedAllowlists(mergeConnectorSettings(connectors), draft);
      // A pressed switch wins over the stored value, so a save made while another request is
      // pending does not send the old position back.
      for (const platform of CONNECTOR_PLATFORMS)
        shown[platform].enabled = switching[platform] ?? shown[platform].enabled;
      return shown;
    },
    async saveSettings(connectors) {
      // Remembers the draft that is being sent; takeStored later compares the current one with it.
      const { draft: sent, buildConnectorsForSave, loadStatus } = get();
      const request = { connectors: buildConnectorsForSave(connectors), ...resolvePendingSecrets(sent) };
      // A refusal throws here, before takeStored, which is what keeps the typed text on the page.
      dataOf(await appBridge.connector.saveSettings(request), 'Failed to save connector settings');
      await takeStored(sent);
      await loadStatus();
    },
    async setPlatformEnabled(platform, enabled, connectors) {
      const { draft: sent, buildConnectorsForSave, loadStatus } = get();
      // Built before the press is recorded, so the settings inside still carry this platform's
      // earlier position; the new one travels as enabled.
      const request = { connectors: buildConnectorsForSave(connectors), ...resolvePendingSecrets(sent) };
      set(({ switching }) => ({ switching: { ...switching, [platform]: enabled } }));
      try {
        const asked = appBridge.connector.setPlatformEnabled({ platform, enabled, ...request });
        const answer = dataOf(await asked, 'Failed to update connector');
        // An answer can arrive and still say no. The draft then stays, and the caller gets the
        // reason.
        if (answer.ok) await takeStored(sent);
        return answer;
      } catch (error) {
        return { ok: false, status: 'disconnected', error: messageOf(error, 'Failed to update connector') };
      } finally {
        // Runs after takeStored, so the switch moves from its pending position to the stored one
        // without jumping back in between. After a failure it falls back to the old stored
        // position.
        set(({ switching: { [platform]: _, ...others } }) => ({ switching: others }));
        // Not awaited, so the answer does not wait for a fresh status.
        void loadStatus();
      }
    },
  };
});

/**
 * Reads as disconnected both before the first snapshot and for a platform the snapshot does not
 * list.
 */
export function statusOf(
  status: ConnectorStatusSnapshot | null,
  platform: ConnectorPlatform,
): ConnectorPlatformStatus {
  return status?.platforms.find((one) => one.platform === platform)?.status ?? 'disconnected';
}
