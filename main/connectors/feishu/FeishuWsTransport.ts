import { setTimeout as wait } from 'node:timers/promises';
import type { EventDispatcher, WSClient } from '@larksuiteoapi/node-sdk';
import { proxyAgentFor } from '../../../platform/network';
import { type FeishuApplication, openPlatformAddress } from './OpenPlatform';

const FEISHU_RECONNECT_BASE_MS = 2000;
const FEISHU_RECONNECT_MAX_MS = 60_000;
/** Seconds in which the platform must answer a ping. */
const PING_TIMEOUT = 3;
const HANDSHAKE_TIMEOUT_MS = 15_000;
const LOOK_EVERY_MS = 1000;
/** A second that takes longer than this has been slept through, and no connection outlives that. */
const SLEPT_MS = 20_000;

export interface FeishuWsTransportOptions {
  application: FeishuApplication;
  eventDispatcher: EventDispatcher;
  onReadyChange?(isReady: boolean): void;
  /** The platform has refused, or does not answer. The transport goes on trying. */
  onTerminal?(error: Error): void;
}

/** Keeps a long connection to the open platform, through which its events come. */
export class FeishuWsTransport {
  private ready = false;
  private ending: AbortController | undefined;
  private running: Promise<void> | undefined;

  constructor(private readonly options: FeishuWsTransportOptions) {}

  start(): void {
    if (this.running) return;
    this.ending = new AbortController();
    this.running = this.run(this.ending.signal);
  }

  async stop(): Promise<void> {
    this.ending?.abort();
    await this.running;
    this.running = undefined;
  }

  isReady(): boolean {
    return this.ready;
  }

  private async run(ending: AbortSignal): Promise<void> {
    let failures = 0;
    while (!ending.aborted) {
      const { hasConnected, error } = await this.connect(ending);
      this.setReady(false);
      if (ending.aborted) return;
      if (error) {
        console.warn('[FeishuWsTransport] recoverable start error:', error.message);
        this.options.onTerminal?.(error);
      }
      failures = hasConnected ? 1 : failures + 1;
      await wait(feishuReconnectDelay(failures), undefined, { signal: ending }).catch(() => undefined);
    }
  }

  /** One connection, from its start to its end. Never rejects. */
  private async connect(ending: AbortSignal): Promise<{ hasConnected: boolean; error?: Error }> {
    const { application, eventDispatcher } = this.options;
    let hasConnected = false;
    let error: Error | undefined;
    let client: WSClient | undefined;
    try {
      const { defaultHttpInstance, LoggerLevel, WSClient } = await import('@larksuiteoapi/node-sdk');
      const agent = await proxyAgentFor(openPlatformAddress(application));
      // It asks for the address of the connection, and would find its way by rules of its own.
      Object.assign(defaultHttpInstance.defaults, { proxy: false, httpsAgent: agent });
      client = new WSClient({
        appId: application.appId,
        appSecret: application.appSecret,
        domain: openPlatformAddress(application),
        loggerLevel: LoggerLevel.error,
        logger: SILENT,
        agent,
        // By itself it would wait for two minutes.
        autoReconnect: false,
        wsConfig: { pingTimeout: PING_TIMEOUT },
        handshakeTimeoutMs: HANDSHAKE_TIMEOUT_MS,
        onReady: () => {
          hasConnected = true;
          this.setReady(true);
        },
        onError: (reason) => {
          error = reason;
        },
      });
      await client.start({ eventDispatcher });
      await untilOver(client, ending);
      if (!hasConnected) error ??= new Error('The application id is not valid');
    } catch (reason) {
      error = reason as Error;
    }
    client?.close({ force: true });
    return { hasConnected, error };
  }

  private setReady(isReady: boolean): void {
    if (this.ready === isReady) return;
    this.ready = isReady;
    this.options.onReadyChange?.(isReady);
  }
}

/** The client does not tell when it has lost its connection. */
async function untilOver(client: WSClient, ending: AbortSignal): Promise<void> {
  let lookedAt = Date.now();
  while (['connecting', 'connected'].includes(client.getConnectionStatus().state)) {
    await wait(LOOK_EVERY_MS, undefined, { signal: ending }).catch(() => undefined);
    if (ending.aborted || Date.now() - lookedAt > SLEPT_MS) return;
    lookedAt = Date.now();
  }
}

/** Before the n-th attempt since the last connection. */
export function feishuReconnectDelay(failures: number): number {
  return Math.min(FEISHU_RECONNECT_BASE_MS * 2 ** Math.max(0, failures - 1), FEISHU_RECONNECT_MAX_MS);
}

/** What the library logs by itself can hold the application's secret. */
export const SILENT = {
  error() {},
  warn() {},
  info() {},
  debug() {},
  trace() {},
};
