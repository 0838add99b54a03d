import { useRef, useState } from 'react';
import { messageOf } from '../../common/errors';
import { t } from '../language';
import { isHttpUrl, useSettingsStore } from '../stores';

interface Result {
  verdict: 'none' | 'running' | 'passed' | 'failed';
  /** Why the service could not be asked. */
  reason: string;
}

export interface KeyCheck extends Result {
  run(): Promise<void>;
  /** For a key or an address that has changed since. */
  forget(): void;
}

/** Asks a service whether it accepts a key. */
export function useKeyCheck(subject: {
  key: string;
  service: 'newApi' | 'searxng';
  baseUrl: string;
  onPassed?: () => void;
}): KeyCheck {
  const [result, setResult] = useState<Result>(NOT_CHECKED);
  const latest = useRef(result);

  function show(next: Result) {
    latest.current = next;
    setResult(next);
  }

  return {
    ...result,
    async run() {
      const running: Result = { verdict: 'running', reason: '' };
      show(running);
      const answer = await check(subject);
      // A key that was changed meanwhile is not the one that was checked.
      if (latest.current !== running) return;
      show(answer);
      if (answer.verdict === 'passed') subject.onPassed?.();
    },
    forget: () => show(NOT_CHECKED),
  };
}

const NOT_CHECKED: Result = { verdict: 'none', reason: '' };

async function check({ key, service, baseUrl }: Parameters<typeof useKeyCheck>[0]): Promise<Result> {
  if (baseUrl.trim() && !isHttpUrl(baseUrl.trim())) {
    return { verdict: 'failed', reason: t('settings.invalidAddress') };
  }
  try {
    const isValid = await useSettingsStore.getState().validateApiKey(key, service, baseUrl);
    return { verdict: isValid ? 'passed' : 'failed', reason: '' };
  } catch (error) {
    console.warn('[SettingsPanel] Key not checked:', error);
    return { verdict: 'failed', reason: t('settings.notChecked', { reason: messageOf(error) }) };
  }
}
