import { maskSecrets } from '../../../platform/secrets';
import { serviceConfig } from '../../service-config';

/** What the program needs of a crash-monitoring service. None is chosen yet. */
export interface MonitoringSdk {
  /** Sets the whole configuration, or one key of it. */
  setConfig(config: Record<string, unknown>): void;
  setConfig(key: string, value: unknown): void;
  getConfig(): { enable?: boolean };
  sendEvent(event: MonitoringEvent): void | Promise<void>;
}

export interface MonitoringEvent {
  event_type: 'exception';
  /** "error" or "warn". */
  type: string;
  name: string;
  message: string;
  stack?: string;
  properties: Record<string, unknown>;
}

type Loader = () => Promise<MonitoringSdk | undefined>;

let loader: Loader = async () => undefined;
let loaded: MonitoringSdk | undefined;

/** Names the package that brings the service. Without one, monitoring is silent. */
export function provideMonitoringSdk(load: Loader): void {
  loader = load;
  loaded = undefined;
}

/** The service once it could be loaded; nothing while there is no address to send to. */
export async function loadMonitoringSdk(): Promise<MonitoringSdk | undefined> {
  if (!serviceConfig().monitoringEndpoint) return undefined;
  loaded ??= await loader().catch(() => undefined);
  return loaded;
}

/** Runs `work` when the service is at hand. The caller neither waits nor hears of a failure. */
function whenLoaded(work: (sdk: MonitoringSdk) => void | Promise<void>): void {
  loadMonitoringSdk()
    .then((sdk) => sdk && work(sdk))
    .catch(() => undefined);
}

export function setMonitoringUser(user?: { id: string; email?: string; name?: string }): void {
  const record = user && { name: user.email || user.name || user.id, tags: user.id };
  whenLoaded((sdk) => sdk.setConfig('user', record));
}

export function reportMonitoringError(error: unknown, properties: Record<string, unknown> = {}): void {
  whenLoaded((sdk) => sdk.sendEvent(exceptionEvent(error, properties)));
}

/** Passes on a console line of `process`. */
export function sendMonitoringEvent(message: string, level: string, process: string): void {
  const name = level === 'error' ? 'ConsoleError' : 'ConsoleWarning';
  const properties = { process, source: 'console' };
  whenLoaded((sdk) =>
    sdk.sendEvent({ event_type: 'exception', type: level, name, message: maskSecrets(message), properties }),
  );
}

/** Sent even while monitoring is switched off. */
export function sendMonitoringTestError(): void {
  whenLoaded(async (sdk) => {
    const wasOn = sdk.getConfig().enable === true;
    if (!wasOn) sdk.setConfig('enable', true);
    try {
      const error = new Error('Manual ARMS test error from Settings > About');
      await sdk.sendEvent(exceptionEvent(error, { source: 'settings-test' }));
    } finally {
      if (!wasOn) sdk.setConfig('enable', false);
    }
  });
}

function exceptionEvent(thrown: unknown, properties: Record<string, unknown>): MonitoringEvent {
  const { name, message, stack = '' } = thrown instanceof Error ? thrown : new Error(String(thrown));
  const masked = Object.entries(properties).map(([key, value]) => [
    key,
    typeof value === 'string' ? maskSecrets(value) : value,
  ]);
  return {
    event_type: 'exception',
    type: 'error',
    name,
    message: maskSecrets(message),
    stack: maskSecrets(stack),
    properties: Object.fromEntries(masked),
  };
}
