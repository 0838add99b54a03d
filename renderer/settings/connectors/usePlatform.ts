/*
 * Joins the stored settings, the unsaved draft and the live status of one platform into the values
 * and actions its card needs. Drafts and pending switches win over stored values. The check and
 * the switch share one result, so the card has a single message, and editing a credential clears
 * it. Secrets and lists go to the connectors store, while the Feishu fields change the local
 * settings of the page.
 */
import { useRef, useState } from 'react';
import { toConnectorTest } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import {
  type ConnectorPlatform,
  type ConnectorSettings,
  isConnectorSet,
  mergeConnectorSettings,
} from '../../../common/settings';
import { useTranslation } from '../../language';
import type { SectionProps } from '../sections/SectionProps';
import type { KeyCheck } from '../useKeyCheck';
import { pendingSecret } from './connectorDraft';
import { statusOf, useConnectorsStore } from './useConnectorsStore';

type Result = Pick<KeyCheck, 'verdict' | 'reason'>;

const NO_RESULT: Result = { verdict: 'none', reason: '' };

/** One chat program as its card shows it, and what can be done there. */
export function usePlatform(platform: ConnectorPlatform, { localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  const { status, unauthorized, draft, switching, typeAllowlist, typeSecret, setPlatformEnabled } =
    useConnectorsStore();
  const [result, setResult] = useState(NO_RESULT);
  // Holds the newest result outside the render. An async run sees only the state of the render it
  // started in, so it needs this to notice that it was overtaken.
  const latest = useRef(result);
  const connectors = mergeConnectorSettings(localSettings.connectors);
  const preview = status?.credentialPreviews?.[platform];
  const secret = pendingSecret(draft, platform);
  // One source is enough: a secret just typed, the preview of a stored one, or the flag in the
  // settings.
  const hasSecret = Boolean(secret || preview || connectors[platform].credentialsConfigured);
  const hasCredentials = hasSecret && isConnectorSet(connectors, platform);

  // Updates the ref at once and returns the same object, which the caller can use as a mark of its
  // own run.
  function show(next: Result): Result {
    latest.current = next;
    setResult(next);
    return next;
  }

  async function tryCredentials(): Promise<Result> {
    // The secret is undefined when nothing new was typed, even if one is stored.
    const answer = await appBridge.connector.testPlatform(toConnectorTest(platform, connectors, secret));
    if (!answer.success) return { verdict: 'failed', reason: answer.error || t('settings.validationFailed') };
    const { label } = answer.data;
    return { verdict: 'passed', reason: t('settings.connectors.validationSuccessWithLabel', { label }) };
  }

  const check: KeyCheck = {
    ...result,
    forget: () => void show(NO_RESULT),
    async run() {
      // Each run creates a new object and compares by identity. Typing during the request puts
      // NO_RESULT in the ref, a second run puts its own object there, and in both cases the late
      // answer is dropped.
      const running = show({ verdict: 'running', reason: '' });
      const answer = await tryCredentials().catch(
        (error): Result => ({ verdict: 'failed', reason: messageOf(error) }),
      );
      // What was typed meanwhile is not what was tried.
      if (latest.current === running) show(answer);
    },
  };

  return {
    connectors,
    status: statusOf(status, platform),
    isOn: switching[platform] ?? connectors[platform].enabled,
    isSwitching: switching[platform] !== undefined,
    hasCredentials,
    check,
    secret: { typed: draft.secrets[platform] ?? '', preview, isKnown: hasSecret },
    allowlist: draft.allowlist[platform] ?? connectors.allowlist[platform].join('\n'),
    unauthorized: unauthorized.filter((sender) => sender.platform === platform),
    typeAllowlist: (text: string) => typeAllowlist(platform, text),
    typeSecret(text: string) {
      // The earlier verdict was about another secret; this also cuts off a check that is still
      // running.
      check.forget();
      typeSecret(platform, text);
    },
    changeFeishu(change: Partial<ConnectorSettings['feishu']>) {
      check.forget();
      // Starts from the settings handed to the updater, not from those of this render, so two
      // quick changes to different fields both remain.
      setLocalSettings((settings) => {
        const current = mergeConnectorSettings(settings.connectors);
        return { ...settings, connectors: { ...current, feishu: { ...current.feishu, ...change } } };
      });
    },
    async switchTo(enabled: boolean) {
      // Only turning on needs credentials; turning off always goes through to the store.
      if (enabled && !hasCredentials) {
        show({ verdict: 'failed', reason: t(`settings.connectors.credentialsRequired.${platform}`) });
        return;
      }
      // Also prevents a check still under way from writing over the outcome of the switch.
      check.forget();
      const answer = await setPlatformEnabled(platform, enabled, localSettings.connectors);
      if (!answer.ok) {
        show({ verdict: 'failed', reason: answer.error || t('settings.connectors.enableFailed') });
      } else if (answer.status === 'connected') {
        // An accepted switch with any other status, such as disconnected after turning off, leaves
        // the message empty.
        show({ verdict: 'passed', reason: '' });
      }
    },
  };
}

export type Platform = ReturnType<typeof usePlatform>;
