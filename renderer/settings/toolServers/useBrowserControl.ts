/*
 * Reads the state and log lines of the browser's server through the bridge for the component that
 * shows them, and keeps the outcome of the last extension download beside them.
 */
import { useEffect, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { dataOf, useLoaded } from '../../stores';

/** The program behind the user's browser, and its extension. `round` has its state read anew. */
export function useBrowserControl(round: unknown) {
  const loaded = useLoaded('status', async () => dataOf(await appBridge.mcp.getBrowserStatus(), ''), round);
  const [logs, setLogs] = useState<string[]>([]);
  const [download, setDownload] = useState<{ isRunning: boolean; error?: string }>({ isRunning: false });

  async function refreshLogs() {
    // A request that fails or is refused leaves the lines that were there before.
    const answer = await appBridge.mcp.getBrowserLogs().catch(() => undefined);
    if (answer?.success) setLogs(answer.data.logs);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the number behind the button
  useEffect(() => void refreshLogs(), []);

  return {
    status: loaded.state === 'ready' ? loaded.value : undefined,
    logs,
    refreshLogs,
    download,
    async downloadExtension() {
      // Replacing the whole object also drops the error of an earlier try. Refusals and rejections
      // both become a text below, so `isRunning` returns to false either way.
      setDownload({ isRunning: true });
      const failed = t('browserControl.setup.downloadFailed');
      const error = await appBridge.mcp.downloadExtension().then(
        (answer) => (answer.success ? undefined : answer.error || failed),
        (reason) => messageOf(reason, failed),
      );
      setDownload({ isRunning: false, error });
    },
  };
}
