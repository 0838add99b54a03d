import { useEffect, useState } from 'react';
import { useSettingsStore } from '../../stores';

/** Why speech cannot be recognised, as a key of the string table; empty when it can. Looks again when settings change. */
export function useEngineWarning(): string {
  const saved = useSettingsStore(({ settings }) => settings?.localAsr);
  const [warning, setWarning] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was saved is asked for anew
  useEffect(() => {
    let isGone = false;
    findProblem()
      .catch(() => 'subtitles.unchecked')
      .then((problem) => !isGone && setWarning(problem));
    return () => {
      isGone = true;
    };
  }, [saved]);
  return warning;
}

async function findProblem(): Promise<string> {
  const settings = await appBridge.settings.get();
  if (!settings.success || !settings.data) return 'subtitles.noSettings';
  const { enabled, modelPath, modelDownloaded } = settings.data.localAsr;
  if (!enabled) return 'subtitles.disabled';
  if (!modelPath) return 'subtitles.noFolder';
  if (modelDownloaded === false) return 'subtitles.noModel';
  const engine = await appBridge.asr.checkEngine({ modelPath });
  return engine.success && engine.data?.ready ? '' : 'subtitles.notReady';
}
