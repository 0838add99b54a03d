import { CONNECTOR_SECRET_FIELDS, type ConnectorSecrets } from '../../../bridge';
import {
  CONNECTOR_PLATFORMS,
  type ConnectorPlatform,
  type ConnectorSettings,
  isKeyPreview,
  mergeConnectorSettings,
} from '../../../common/settings';

/** What the user typed and has not saved. A field that is missing shows what is stored. */
export interface ConnectorDraft {
  /** One id a line. */
  allowlist: Partial<Record<ConnectorPlatform, string>>;
  secrets: Partial<Record<ConnectorPlatform, string>>;
}

export const EMPTY_CONNECTOR_DRAFT: ConnectorDraft = { allowlist: {}, secrets: {} };

export function parseAllowlistText(text: string): string[] {
  return text
    .split(/[\n,]/)
    .map((id) => id.trim())
    .filter(Boolean);
}

export function withDraftedAllowlists(
  connectors: ConnectorSettings,
  draft: ConnectorDraft,
): ConnectorSettings {
  const allowlist = { ...connectors.allowlist };
  for (const platform of CONNECTOR_PLATFORMS) {
    const text = draft.allowlist[platform];
    if (text !== undefined) allowlist[platform] = parseAllowlistText(text);
  }
  return { ...connectors, allowlist };
}

/** A secret that was typed; a preview that came back is none. */
export function pendingSecret(draft: ConnectorDraft, platform: ConnectorPlatform): string | undefined {
  const secret = draft.secrets[platform]?.trim();
  return secret && !isKeyPreview(secret) ? secret : undefined;
}

export function resolvePendingSecrets(draft: ConnectorDraft): ConnectorSecrets {
  return Object.fromEntries(
    CONNECTOR_PLATFORMS.map((platform) => [
      CONNECTOR_SECRET_FIELDS[platform],
      pendingSecret(draft, platform),
    ]),
  );
}

/** What is edited on the card of each platform, beside its secret and its list. */
const EDITED: Record<ConnectorPlatform, (settings: ConnectorSettings) => unknown> = {
  feishu: ({ feishu: { appId = '', domain } }) => [appId, domain],
  telegram: () => null,
};

/** Whether there is something to save. The switches are stored by themselves. */
export function hasConnectorChanges(
  working: ConnectorSettings | undefined,
  stored: ConnectorSettings | undefined,
  draft: ConnectorDraft,
): boolean {
  // Merged records have their keys in one order.
  const comparable = (settings: ConnectorSettings) =>
    JSON.stringify([
      CONNECTOR_PLATFORMS.map((platform) => EDITED[platform](settings)),
      settings.push,
      settings.allowlist,
    ]);
  const edited = withDraftedAllowlists(mergeConnectorSettings(working), draft);
  return (
    comparable(edited) !== comparable(mergeConnectorSettings(stored)) ||
    CONNECTOR_PLATFORMS.some((platform) => pendingSecret(draft, platform))
  );
}

/** What was typed while `sent` was on its way. */
export function draftSince(now: ConnectorDraft, sent: ConnectorDraft): ConnectorDraft {
  const since = (typed: ConnectorDraft['secrets'], known: ConnectorDraft['secrets']) =>
    Object.fromEntries(
      CONNECTOR_PLATFORMS.filter((platform) => typed[platform] !== known[platform]).map((platform) => [
        platform,
        typed[platform],
      ]),
    );
  return { allowlist: since(now.allowlist, sent.allowlist), secrets: since(now.secrets, sent.secrets) };
}
