import { useState } from 'react';
import { messageOf, useSettingsStore } from '../stores';

export interface KeyCheck {
  verdict: 'none' | 'running' | 'passed' | 'failed';
  /** Why the service could not be asked. */
  reason: string;
  run(): Promise<void>;
  /** For a key or an address that has changed since. */
  forget(): void;
}

/** Asks a service whether it accepts a key. */
export function useKeyCheck(subject: {
  key: string;
  service: 'newApi' | 'searxng';
  baseUrl: string;
}): KeyCheck {
  const [{ verdict, reason }, setResult] = useState<Pick<KeyCheck, 'verdict' | 'reason'>>(NOT_CHECKED);
  return {
    verdict,
    reason,
    async run() {
      setResult({ verdict: 'running', reason: '' });
      const { validateApiKey } = useSettingsStore.getState();
      try {
        const isValid = await validateApiKey(subject.key, subject.service, subject.baseUrl);
        setResult({ verdict: isValid ? 'passed' : 'failed', reason: '' });
      } catch (error) {
        console.warn('[SettingsPanel] Key not checked:', error);
        setResult({ verdict: 'failed', reason: messageOf(error, '') });
      }
    },
    forget: () => setResult(NOT_CHECKED),
  };
}

const NOT_CHECKED = { verdict: 'none', reason: '' } as const;
