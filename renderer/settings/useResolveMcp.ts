import { useEffect, useState } from 'react';
import {
  type AnswerOf,
  ipcFail,
  type ResolveMcpDiagnosis,
  type ResolveMcpProgress,
  type ResolveMcpStatus,
} from '../../bridge';
import { messageOf } from '../../common/errors';

type StatusAnswer = AnswerOf<'resolve-mcp:getStatus'>;

export const DEFAULT_RESOLVE_MCP_STATUS: ResolveMcpStatus = {
  state: 'not_installed',
  enabled: false,
  installRoot: '',
  sidecarRunning: false,
  availableActions: ['acceptConsent'],
};

const FIRST_STEP: ResolveMcpProgress = { phase: 'checking', message: 'Verifying packaged Resolve MCP' };

/** The connection to DaVinci Resolve, as it stands while a component shows it, and what can be done about it. */
export function useResolveMcp() {
  const [status, setStatus] = useState<ResolveMcpStatus>();
  const [progress, setProgress] = useState<ResolveMcpProgress>();
  const [loading, setLoading] = useState(true);
  const [diagnosis, setDiagnosis] = useState<ResolveMcpDiagnosis>();

  /** Answers the status; a request that failed as a whole has one too. */
  function take(answer: StatusAnswer): ResolveMcpStatus {
    const next = answer.success ? answer.data : failedStatus(answer.error);
    setStatus(next);
    return next;
  }

  async function refresh(): Promise<void> {
    setLoading(true);
    take(await settled(appBridge.resolveMcp.recheck()));
    setLoading(false);
  }

  async function setUp(request: () => Promise<StatusAnswer>): Promise<void> {
    setProgress(FIRST_STEP);
    const next = take(await settled(request()));
    setProgress(undefined);
    // The switch may have been on before there was anything to start: the next look starts it.
    if (next.state === 'configured' && next.enabled) await refresh();
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a look each time it is shown
  useEffect(() => {
    const ends = [
      appBridge.resolveMcp.onProgress(setProgress),
      appBridge.resolveMcp.onStatusChange((next) => {
        setStatus(next);
        setProgress(undefined);
      }),
    ];
    void refresh();
    return () => {
      for (const end of ends) end();
    };
  }, []);

  return {
    status: status ?? DEFAULT_RESOLVE_MCP_STATUS,
    progress,
    loading,
    diagnosis,
    refresh,
    install: () => setUp(appBridge.resolveMcp.install),
    repair: () => setUp(appBridge.resolveMcp.repair),
    async acceptConsent() {
      await settled(appBridge.resolveMcp.acceptConsent());
      await refresh();
    },
    async cancelInstall() {
      await settled(appBridge.resolveMcp.cancelInstall());
      await refresh();
    },
    async start() {
      const answer = await settled(appBridge.resolveMcp.start());
      if (answer.success) setStatus(answer.data);
    },
    async stop() {
      await settled(appBridge.resolveMcp.stop());
      await refresh();
    },
    async setEnabled(enabled: boolean) {
      const answer = await settled(appBridge.resolveMcp.setEnabled({ enabled }));
      if (answer.success) setStatus(answer.data);
    },
    async diagnose() {
      setDiagnosis(undefined);
      const answer = await settled(appBridge.resolveMcp.diagnose());
      if (answer.success) setDiagnosis(answer.data);
    },
    async getLogs(): Promise<string[]> {
      const answer = await settled(appBridge.resolveMcp.getLogs());
      return answer.success ? answer.data.logs : [];
    },
  };
}

function failedStatus(lastError: string): ResolveMcpStatus {
  return {
    ...DEFAULT_RESOLVE_MCP_STATUS,
    state: 'error',
    reason: 'setup_failed',
    lastError,
    availableActions: ['diagnose', 'repair'],
  };
}

/** A request that never arrived failed like any other. */
const settled = <Answer>(request: Promise<Answer>) => request.catch((error) => ipcFail(messageOf(error)));
