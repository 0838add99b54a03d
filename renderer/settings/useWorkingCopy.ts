import { useEffect, useRef, useState } from 'react';
import { type AppSettings, mergeChanges } from '../../common/settings';
import { useSettingsStore } from '../stores';
import { isSettingsDirty, normalizeSettingsDraft } from './workingCopy';

const SAVED_SHOWN_MS = 2000;

/**
 * The settings as the panel edits them. What is stored may change meanwhile (a theme chosen elsewhere, a model
 * that the catalog dropped): the copy then takes the new values and keeps the user's edits.
 */
export function useWorkingCopy() {
  const saved = useSettingsStore((state) => state.settings);
  const catalog = useSettingsStore((state) => state.availableModels);
  const [localSettings, setLocalSettings] = useState(() => saved && normalizeSettingsDraft(saved));
  const [status, setStatus] = useState<'idle' | 'saving' | 'success' | 'error'>('idle');
  /** What differs from this record is an edit that is not saved yet. */
  const origin = useRef(localSettings);

  useEffect(() => {
    if (!saved) return;
    const [before, now] = [origin.current, normalizeSettingsDraft(saved)];
    origin.current = now;
    setLocalSettings((copy) => (copy && before ? mergeChanges(now, before, copy) : now));
  }, [saved]);

  useEffect(() => {
    if (status !== 'success') return;
    const timer = setTimeout(() => setStatus('idle'), SAVED_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [status]);

  async function save() {
    if (!localSettings || !saved) return;
    const before = origin.current;
    // Only what is typed from now on differs from what is being saved.
    origin.current = localSettings;
    setStatus('saving');
    try {
      await useSettingsStore.getState().saveSettings(localSettings);
      setStatus('success');
    } catch (error) {
      console.error('[SettingsPanel] Settings not saved:', error);
      if (origin.current === localSettings) origin.current = before;
      setStatus('error');
    }
  }

  return {
    localSettings,
    /** For the sections, which are only there while there is a copy. */
    setLocalSettings: setLocalSettings as (change: (settings: AppSettings) => AppSettings) => void,
    isDirty: Boolean(localSettings && saved && isSettingsDirty(localSettings, saved, catalog)),
    status,
    save,
  };
}
