import { useEffect, useMemo, useRef, useState } from 'react';
import { messageOf } from '../../common/errors';
import { type AppSettings, mergeChanges } from '../../common/settings';
import { useSettingsStore } from '../stores';
import { useExpiry } from '../widgets';
import { hasConnectorChanges } from './connectors/connectorDraft';
import { useConnectorsStore } from './connectors/useConnectorsStore';
import { isSettingsDirty, normalizeSettingsDraft } from './workingCopy';

const SAVED_SHOWN_MS = 2000;

export type SaveStatus = { state: 'idle' | 'saving' | 'success' } | { state: 'error'; reason: string };

/**
 * The settings as the panel edits them. What is stored may change meanwhile (a theme chosen elsewhere, a model
 * that the catalog dropped): the copy then takes the new values and keeps the user's edits.
 */
export function useWorkingCopy() {
  const saved = useSettingsStore((state) => state.settings);
  const catalog = useSettingsStore((state) => state.availableModels);
  const draft = useConnectorsStore((state) => state.draft);
  useEffect(() => useConnectorsStore.getState().forgetDraft, []);
  /**
   * What the copy fills in is no change of the user's: nobody is asked to save it, and no save carries it. New names
   * for the agents of an older file are to be saved.
   */
  const untouched = useMemo(
    () => saved && { ...normalizeSettingsDraft(saved), agentConfigs: saved.agentConfigs },
    [saved],
  );
  const [localSettings, setLocalSettings] = useState(() => saved && normalizeSettingsDraft(saved));
  const [status, setStatus] = useState<SaveStatus>({ state: 'idle' });
  /** The stored values that the copy has taken: what differs from them is an edit. */
  const taken = useRef(localSettings);

  function take(stored: AppSettings, base = taken.current) {
    const now = normalizeSettingsDraft(stored);
    taken.current = now;
    setLocalSettings((copy) => (copy && base ? mergeChanges(now, base, copy) : now));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: each record is taken once
  useEffect(() => {
    if (saved) take(saved);
  }, [saved]);

  useExpiry(status.state === 'success' && status, SAVED_SHOWN_MS, () => setStatus({ state: 'idle' }));

  /** Answers whether the settings are kept now. */
  async function save(): Promise<boolean> {
    if (!localSettings || !untouched) return false;
    setStatus({ state: 'saving' });
    try {
      const { saveSettings } = useSettingsStore.getState();
      const hasNewConnectors = hasConnectorChanges(localSettings.connectors, untouched.connectors, draft);
      // The connectors go a way of their own, and are still to be saved until they have gone it.
      const others = { ...localSettings, connectors: untouched.connectors };
      const stored = await saveSettings(others, untouched);
      // A key that was sent is a placeholder now. Only what was typed since is still an edit.
      take(stored, others);
      if (hasNewConnectors) await useConnectorsStore.getState().saveSettings(localSettings.connectors);
      setStatus({ state: 'success' });
      return true;
    } catch (error) {
      console.error('[SettingsPanel] Settings not saved:', error);
      setStatus({ state: 'error', reason: messageOf(error, '') });
      return false;
    }
  }

  return {
    localSettings,
    /** For the sections, which are only there while there is a copy. */
    setLocalSettings: setLocalSettings as (change: (settings: AppSettings) => AppSettings) => void,
    isDirty: Boolean(
      localSettings &&
        untouched &&
        (isSettingsDirty(localSettings, untouched, catalog) ||
          hasConnectorChanges(localSettings.connectors, untouched.connectors, draft)),
    ),
    status,
    save,
  };
}
