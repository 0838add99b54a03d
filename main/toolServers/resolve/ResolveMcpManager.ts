import type {
  ResolveMcpCheck,
  ResolveMcpDiagnosis,
  ResolveMcpReason,
  ResolveMcpStatus,
} from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { isPlainObject } from '../../../common/json';
import { RESOLVE_MCP_SERVER_NAME } from '../../../common/settings';
import { unlessAborted } from '../../../platform/agents';
import { withKeyedLock } from '../../../platform/files';
import type { McpServerManager } from '../McpServerManager';
import type { ResolveMcpFailure } from './deriveResolveMcpStatus';
import { changeSettings, type ResolveMcpSetupService, type TellProgress } from './ResolveMcpSetupService';
import { buildResolveMcpServerConfig } from './resolvePackageCommand';

const HEALTH_INTERVAL_MS = 5000;
const PROBE_TIMEOUT_MS = 5000;
const RECONNECT_DELAYS_MS = [1000, 2000, 4000];
/** The package does not work although a look at its main files finds nothing: it is put there anew. */
const UNEXPLAINED: readonly (ResolveMcpReason | undefined)[] = [
  'cancelled',
  'setup_failed',
  'sidecar_start_failed',
];

/** Keeps the connection to DaVinci Resolve, and tells the windows how it stands. */
export class ResolveMcpManager {
  /** Ended by each stop: what is under way then gives up. */
  private session = new AbortController();
  private healthTimer: NodeJS.Timeout | undefined;
  private reconnectTimer: NodeJS.Timeout | undefined;
  private reconnects = 0;

  constructor(
    private readonly setup: ResolveMcpSetupService,
    private readonly servers: McpServerManager,
    private readonly tell: (status: ResolveMcpStatus) => void,
  ) {}

  async maybeAutoStart(): Promise<ResolveMcpStatus> {
    const { signal } = this.session;
    const status = await this.setup.recheck();
    return status.enabled && status.state === 'configured' ? this.start(signal) : this.announce(status);
  }

  /** Connects when all is ready for it. The user's switch does not matter. */
  start(signal = this.session.signal): Promise<ResolveMcpStatus> {
    return this.inTurn(async () => {
      const status = await this.setup.recheck();
      return status.state === 'configured' ? this.connect(signal) : this.announce(status);
    });
  }

  /** A new look at everything. While the switch is on, it also connects what is not connected. */
  async recheck(): Promise<ResolveMcpStatus> {
    const { signal } = this.session;
    const status = await this.setup.recheck();
    return status.enabled && status.state === 'configured' ? this.start(signal) : status;
  }

  async setEnabled(enabled: boolean): Promise<ResolveMcpStatus> {
    const { signal } = this.session;
    await changeSettings({ enabled });
    if (enabled) return this.start(signal);
    await this.stop();
    return this.announce(await this.setup.recheck());
  }

  async diagnose(): Promise<ResolveMcpDiagnosis> {
    const { signal } = this.session;
    return this.inTurn(async () => {
      await this.setup.recheck();
      const { status, checks } = await this.setup.diagnoseEnvironment();
      if (status.state !== 'configured' && status.state !== 'running') {
        return { status: this.announce(status), checks };
      }
      const failure = await this.reach(signal);
      return { status: await this.conclude(failure, signal), checks: [...checks, ...liveChecks(failure)] };
    });
  }

  /** Mends what a diagnosis finds broken, and switches the connection on. */
  async repair(tell: TellProgress): Promise<ResolveMcpStatus> {
    const { status, checks } = await this.setup.diagnoseEnvironment();
    const targets = checks.flatMap(({ repairTarget }) => repairTarget ?? []);
    if (targets.length === 0 && UNEXPLAINED.includes(status.reason)) targets.push('package');
    if (targets.length === 0) return status;
    // Windows replaces no folder whose programs are running.
    if (status.state !== 'installing') await this.stop();
    await this.setup.repairTargets(targets, tell);
    return this.setEnabled(true);
  }

  async shutdown(): Promise<void> {
    this.setup.cancelInstall();
    const stopped = this.stop();
    // Nothing begins any more.
    this.session.abort();
    await stopped;
  }

  getLogs(): string[] {
    return this.servers.getServerLogs(RESOLVE_MCP_SERVER_NAME);
  }

  private announce(status: ResolveMcpStatus): ResolveMcpStatus {
    this.tell(status);
    return status;
  }

  /** One start, diagnosis or stop after another: they share one connection. */
  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    return withKeyedLock(RESOLVE_MCP_SERVER_NAME, work);
  }

  private stop(): Promise<void> {
    this.session.abort();
    this.session = new AbortController();
    this.forgetTimers();
    return this.inTurn(async () => {
      this.setup.setMode('stopped');
      await this.servers.disconnectServer(RESOLVE_MCP_SERVER_NAME);
    });
  }

  private forgetTimers(): void {
    clearTimeout(this.healthTimer);
    clearTimeout(this.reconnectTimer);
    this.reconnectTimer = undefined;
  }

  private async connect(signal: AbortSignal): Promise<ResolveMcpStatus> {
    if (!signal.aborted) {
      this.setup.setMode('connecting');
      this.announce(await this.setup.getStatus());
    }
    const failure = await this.reach(signal);
    return this.conclude(failure, signal);
  }

  /** Takes up how an attempt has ended, unless a stop has come in between. */
  private async conclude(
    failure: ResolveMcpFailure | undefined,
    signal: AbortSignal,
  ): Promise<ResolveMcpStatus> {
    if (signal.aborted) {
      this.setup.setMode('stopped');
      return this.setup.getStatus();
    }
    this.forgetTimers();
    if (failure) {
      this.fail(failure);
    } else {
      this.setup.clearRuntimeError();
      this.setup.setMode('running');
      this.reconnects = 0;
      this.scheduleHealthProbe();
    }
    return this.announce(await this.setup.getStatus());
  }

  private fail({ reason, message }: ResolveMcpFailure): void {
    this.setup.setMode('stopped');
    this.setup.setRuntimeError(reason, message);
    // A server that does not even start would not start a second later either.
    if (reason === 'resolve_unavailable') this.scheduleReconnect();
  }

  /** Connects the server and asks it for Resolve. Answers what has failed. */
  private async reach(signal: AbortSignal): Promise<ResolveMcpFailure | undefined> {
    const pythonPath = this.setup.getPythonPath();
    if (!pythonPath) {
      return { reason: 'python_missing', message: 'Python path is required to start Resolve MCP' };
    }
    const { installRoot } = this.setup;
    const giveUp = () => void this.servers.disconnectServer(RESOLVE_MCP_SERVER_NAME);
    signal.addEventListener('abort', giveUp);
    try {
      signal.throwIfAborted();
      await this.servers.connectServer(buildResolveMcpServerConfig({ installRoot, pythonPath }));
    } catch (error) {
      return { reason: 'sidecar_start_failed', message: messageOf(error) };
    } finally {
      signal.removeEventListener('abort', giveUp);
    }
    try {
      await this.probe(signal);
    } catch (error) {
      return { reason: 'resolve_unavailable', message: messageOf(error) };
    }
  }

  /** Fails when Resolve does not answer, or the server says that it cannot reach it. */
  private async probe(signal: AbortSignal): Promise<void> {
    const late = new AbortController();
    const timer = setTimeout(
      () => late.abort(new Error(`Resolve MCP probe timed out after ${PROBE_TIMEOUT_MS}ms`)),
      PROBE_TIMEOUT_MS,
    );
    const either = AbortSignal.any([signal, late.signal]);
    const question = { action: 'get_version' };
    try {
      const result = await unlessAborted(
        either,
        this.servers.callTool(RESOLVE_MCP_SERVER_NAME, 'resolve_control', question, { signal: either }),
      );
      const refusal = refusalIn(result);
      if (refusal !== undefined) throw new Error(refusal);
    } finally {
      clearTimeout(timer);
    }
  }

  private scheduleHealthProbe(): void {
    const { signal } = this.session;
    clearTimeout(this.healthTimer);
    this.healthTimer = setTimeout(async () => {
      try {
        await this.probe(signal);
        if (!signal.aborted) this.scheduleHealthProbe();
      } catch (error) {
        if (signal.aborted) return;
        this.fail({ reason: 'resolve_unavailable', message: messageOf(error) });
        this.announce(await this.setup.getStatus());
      }
    }, HEALTH_INTERVAL_MS);
  }

  /** Three attempts between two successful starts. After them the next one is the user's. */
  private scheduleReconnect(): void {
    const delay = RECONNECT_DELAYS_MS[this.reconnects];
    if (this.reconnectTimer || delay === undefined) return;
    this.reconnects++;
    const { signal } = this.session;
    this.reconnectTimer = setTimeout(() => {
      this.reconnectTimer = undefined;
      this.reconnect(signal).catch((error) => {
        console.warn('[Resolve MCP] Not connected again:', error);
        if (!signal.aborted) this.scheduleReconnect();
      });
    }, delay);
  }

  private async reconnect(signal: AbortSignal): Promise<void> {
    const status = await this.inTurn(async () => {
      if (signal.aborted) return;
      const before = await this.setup.recheck();
      // The user was quicker.
      if (before.state !== 'configured') return this.announce(before);
      await this.servers.disconnectServer(RESOLVE_MCP_SERVER_NAME);
      return this.connect(signal);
    });
    if (status?.reason === 'sidecar_start_failed') this.scheduleReconnect();
  }
}

/** What a tool says when it could not do its work. */
function refusalIn(result: unknown): string | undefined {
  if (!isPlainObject(result) || !result.isError) return undefined;
  const content = Array.isArray(result.content) ? result.content : [];
  const texts = content.flatMap((part) =>
    isPlainObject(part) && typeof part.text === 'string' ? part.text : [],
  );
  return texts.join('\n') || 'DaVinci Resolve does not answer';
}

function liveChecks(failure: ResolveMcpFailure | undefined): ResolveMcpCheck[] {
  if (failure && failure.reason !== 'resolve_unavailable') {
    const skipped = 'Skipped because MCP connection failed';
    return [
      { id: 'mcpConnection', status: 'fail', detail: failure.message },
      { id: 'resolveProbe', status: 'skipped', detail: skipped },
    ];
  }
  return [
    { id: 'mcpConnection', status: 'pass', detail: 'Resolve MCP sidecar connected' },
    failure
      ? { id: 'resolveProbe', status: 'fail', detail: failure.message }
      : { id: 'resolveProbe', status: 'pass', detail: 'Resolve MCP responded to probe' },
  ];
}
