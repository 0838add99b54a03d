import { format } from 'node:util';
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { app } from '../../../platform/desktop';
import { maskSecrets } from '../../../platform/secrets';
import { registerIpcHandler } from '../../requests';
import { serviceConfig } from '../../service-config';
import { loadMonitoringSdk, sendMonitoringEvent, sendMonitoringTestError } from './MonitoringSdk';

interface MonitoringReport {
  events?: { name?: string; source?: string; properties?: { source?: string } }[];
}

/** Configures monitoring, where it is on and a service is at hand. */
export async function initMonitoring({
  enable,
  appVersion,
  beforeReport,
}: {
  enable: boolean;
  appVersion: string;
  /** Sees every report before it leaves, and answers what may. */
  beforeReport: typeof filterMonitoringReport;
}): Promise<void> {
  if (!enable) return;
  const sdk = await loadMonitoringSdk();
  sdk?.setConfig({
    endpoint: serviceConfig().monitoringEndpoint,
    enable: true,
    env: 'prod',
    version: appVersion,
    spaMode: 'history',
    collectors: { jsError: true, consoleError: false, crash: true, application: true, api: true, rpc: true },
    autoInject: true,
    page: { consoleError: false },
    beforeReport,
    tracing: true,
  });
}

/**
 * Cleans a report before it leaves: masks secrets, and drops the service's own copies of console lines, which we
 * send ourselves.
 */
export function filterMonitoringReport<Report extends MonitoringReport>(report: Report): Report {
  if (!Array.isArray(report.events)) return report;
  const events = report.events.filter(
    ({ name = '', source, properties }) =>
      properties?.source === 'console' ||
      (source !== 'console.error' && !['ConsoleError', 'ConsoleWarning'].includes(name)),
  );
  return { ...report, events: events.map(maskTexts) };
}

function maskTexts<Value>(value: Value): Value {
  if (typeof value === 'string') return maskSecrets(value) as Value;
  if (Array.isArray(value)) return value.map(maskTexts) as Value;
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, maskTexts(entry)])) as Value;
}

/** Reports the errors and warnings that the main process logs, in installed builds. Returns the way to stop it. */
export function installMonitoringConsoleCapture(isPackaged = app.isPackaged): () => void {
  if (!isPackaged) return () => undefined;
  const { error, warn } = console;
  const capture =
    (level: 'error' | 'warn', write: typeof console.error) =>
    (...parts: unknown[]) => {
      write(...parts);
      sendMonitoringEvent(format(...parts), level, 'main');
    };
  console.error = capture('error', error);
  console.warn = capture('warn', warn);
  return () => Object.assign(console, { error, warn });
}

export function registerRumHandlers(): void {
  registerIpcHandler(IPC_CHANNELS.rum.sendTestException, () => {
    sendMonitoringTestError();
    return ipcOk({ sent: true });
  });
}
