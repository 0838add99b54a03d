/*
 * Runs the browser-control server as a child process on a local port and brings it back when it
 * ends unasked. start() frees the port, spawns the child and polls its URL until it answers; the
 * child's exit clears serverProcess and, unless stop() was called, sets a timer that goes through
 * start() again. serverProcess holds the child that counts at the moment, and stopped lets a
 * stop() in the middle of a start win. What the child writes, and why a start failed, goes to a
 * short log in memory.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserMcpStatus } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { BROWSER_PATH, DEFAULT_PORT } from '../../../platform/browser-control/protocol';
import { app } from '../../../platform/desktop';
import { getAppDir } from '../../folders';
import { serviceConfig } from '../../service-config';
import { freePort } from './freePort';
import { loadToken } from './loadToken';

const BROWSER_MCP_LOG_LIMIT = 200;
const BROWSER_MCP_LOG_TEXT_LIMIT = 2048;
const READY_MS = 10_000;
const READY_PAUSE_MS = 500;
const END_MS = 5000;
const LINK_ANSWER_MS = 2000;

/**
 * A function, not a constant: the build folder is asked for at each call, so the tests can replace
 * app.folder after this module has loaded.
 */
const programFolder = () => join(app.folder('build'), 'mcp-servers', 'browser-control');

/**
 * Keeps the program running through which the user's browser is reached. "restarted" comes when it is back after it
 * has ended by itself.
 */
export class BrowserMcp extends EventEmitter<{ restarted: [{ port: number; url: string }] }> {
  private serverProcess: ChildProcess | undefined;
  private port = DEFAULT_PORT;
  private token = '';
  /** Since it last became ready. */
  private restartCount = 0;
  private readonly maxRestarts = 3;
  private stopped = false;
  private restartTimer: NodeJS.Timeout | undefined;
  private starting: Promise<void> | undefined;
  private readonly logBuffer: string[] = [];

  /** Resolves when the server answers, for all who ask meanwhile. Does nothing while it runs. */
  start(): Promise<void> {
    this.starting ??= this.begin().finally(() => {
      // Without this a failed start would be handed to all later callers, and no new attempt could
      // begin.
      this.starting = undefined;
    });
    return this.starting;
  }

  private async begin(): Promise<void> {
    if (this.serverProcess) return;
    // This start takes the place of a pending restart. Were the timer left, it would find the
    // server running and emit "restarted" for nothing.
    clearTimeout(this.restartTimer);
    // Has to stand before the first await: a stop() during the waits below sets it to true again,
    // and that must last.
    this.stopped = false;
    try {
      this.port = serviceConfig().browserControlPort;
      this.token = await loadToken(this.token);
      // Can wait as long as another program holds the port; the callback ends the wait once stop()
      // has been called.
      await freePort(this.port, () => this.stopped);
      // The studio may have been closed meanwhile.
      if (this.stopped) return;
      const child = this.launch();
      console.log(`[BrowserMcp] started on port ${this.port}`);
      await this.waitUntilReady(child);
      this.restartCount = 0;
    } catch (error) {
      this.note('err', messageOf(error));
      throw error;
    }
  }

  /** Resolves when it has ended, and it stays so. */
  async stop(): Promise<void> {
    this.stopped = true;
    clearTimeout(this.restartTimer);
    this.restartTimer = undefined;
    const child = this.serverProcess;
    if (!child) return;
    // Listens before the signal goes out, so that a quick exit is not missed.
    const ended = once(child, 'exit');
    child.kill('SIGTERM');
    // False if the exit comes first, true after 5000 ms. With ref: false the timer does not keep
    // this process alive.
    const isLate = await Promise.race([ended.then(() => false), sleep(END_MS, true, { ref: false })]);
    if (isLate) child.kill('SIGKILL');
    this.forget(child);
  }

  /** Empty before the first start. */
  getToken(): string {
    return this.token;
  }

  getPort(): number {
    return this.port;
  }

  getServerUrl(): string {
    return `http://127.0.0.1:${this.port}/mcp`;
  }

  isRunning(): boolean {
    // killed turns true once a signal has been sent, so this is already false while the child is
    // still ending.
    return this.serverProcess !== undefined && !this.serverProcess.killed;
  }

  async getStatus(): Promise<BrowserMcpStatus> {
    // Comes first because it can take up to 2000 ms; the values below are read after it and belong
    // to one moment.
    const isBrowserLinked = await this.isBrowserLinked();
    const { port, restartCount, maxRestarts } = this;
    return {
      isRunning: this.isRunning(),
      isBrowserLinked,
      port,
      restartCount,
      maxRestarts,
      url: this.getServerUrl(),
    };
  }

  /** What it wrote, the oldest first. */
  getLogs(): string[] {
    return [...this.logBuffer];
  }

  getExtensionPath(): string {
    return join(programFolder(), 'extension');
  }

  getExtensionZipPath(): string {
    return join(programFolder(), 'extension.zip');
  }

  private async isBrowserLinked(): Promise<boolean> {
    if (!this.isRunning()) return false;
    try {
      const answer = await fetch(new URL(BROWSER_PATH, this.getServerUrl()), {
        headers: { Authorization: `Bearer ${this.token}` },
        signal: AbortSignal.timeout(LINK_ANSWER_MS),
      });
      const { isLinked } = await answer.json();
      return isLinked === true;
    } catch {
      // A timeout, a refused connection and an answer that is no JSON all count as not linked.
      return false;
    }
  }

  private launch(): ChildProcess {
    const script = join(programFolder(), 'server', 'index.bundle.mjs');
    const child = spawn(process.execPath, [script], {
      cwd: dirname(script),
      env: {
        ...process.env,
        MCP_PORT: String(this.port),
        BROWSER_MCP_TOKEN: this.token,
        BROWSER_MCP_CHOICE_FILE: join(getAppDir(), 'browser-control-choice.json'),
      },
      // It ends when its input does: also when this process is killed.
      stdio: 'pipe',
      windowsHide: true,
    });
    this.serverProcess = child;
    child.stdout.on('data', (chunk) => this.keep('out', 'stdout', chunk));
    child.stderr.on('data', (chunk) => this.keep('err', 'stderr', chunk));
    // An 'error' event without a listener is thrown, so a pipe broken by the child's end would
    // bring down this process.
    child.stdin.on('error', () => undefined);
    child.on('exit', (code, signal) => {
      console.log(`[BrowserMcp] exited with code ${code}, signal ${signal}`);
      this.forget(child);
      this.considerRestart(code, signal);
    });
    // A failed spawn may bring no 'exit'. Clearing the field here lets waitUntilReady notice it;
    // no restart is planned from here.
    child.on('error', (error) => {
      console.error('[BrowserMcp] spawn error:', error.message);
      this.forget(child);
    });
    return child;
  }

  private forget(child: ChildProcess): void {
    // An old child's exit can come after a new one has taken its place; the comparison keeps the
    // new one.
    if (this.serverProcess === child) this.serverProcess = undefined;
  }

  private keep(kind: 'out' | 'err', stream: string, chunk: Buffer): void {
    const text = truncateLogText(chunk.toString().trim());
    console.log(`[BrowserMcp] ${stream}:`, text);
    this.note(kind, text);
  }

  private note(kind: 'out' | 'err', text: string): void {
    this.logBuffer.push(`${new Date().toISOString()} [${kind}] ${text}`);
    if (this.logBuffer.length > BROWSER_MCP_LOG_LIMIT) this.logBuffer.shift();
  }

  /** Any answer will do: it lets nobody in without the token. */
  private async waitUntilReady(child: ChildProcess): Promise<void> {
    const late = AbortSignal.timeout(READY_MS);
    const gone = new AbortController();
    child.once('exit', () => gone.abort());
    const signal = AbortSignal.any([late, gone.signal]);
    while (!late.aborted) {
      // Looks at the field and not at the exit, since a failed spawn clears it too.
      if (this.serverProcess !== child) {
        // A stop during the start is no error: start() resolves without a server, which is why
        // restart() asks isRunning() before it emits.
        if (this.stopped) return;
        throw new Error('Browser MCP server has ended before it was ready');
      }
      const answer = await fetch(this.getServerUrl(), { signal }).catch(() => undefined);
      await answer?.body?.cancel();
      if (answer) return;
      await sleep(READY_PAUSE_MS);
    }
    throw new Error(`Browser MCP server failed to become ready on port ${this.port} within ${READY_MS}ms`);
  }

  private considerRestart(code: number | null, signal: NodeJS.Signals | null): void {
    const { restart, reason } = decideBrowserMcpRestart(code, signal, this.stopped);
    if (!restart) {
      console.log(`[BrowserMcp] not restarting: ${reason}`);
      return;
    }
    if (this.restartCount >= this.maxRestarts) return;
    this.restartCount += 1;
    console.log(`[BrowserMcp] restarting (${this.restartCount}/${this.maxRestarts}): ${reason}`);
    // The count is already raised, so the delays are 2000, 4000 and 8000 ms. Even the shortest
    // outlasts the 500 ms pause after which a failed start notices its loss, so start() begins
    // anew instead of returning the old promise.
    this.restartTimer = setTimeout(() => void this.restart(), 1000 * 2 ** this.restartCount);
  }

  private async restart(): Promise<void> {
    this.restartTimer = undefined;
    try {
      await this.start();
      if (this.isRunning()) this.emit('restarted', { port: this.port, url: this.getServerUrl() });
    } catch (error) {
      console.error('[BrowserMcp] restart failed:', messageOf(error));
    }
  }
}

export function decideBrowserMcpRestart(
  code: number | null,
  signal: string | null,
  stopped: boolean,
): { restart: boolean; reason: string } {
  if (stopped) return { restart: false, reason: 'intentional shutdown' };
  // Code 0 leads to a restart as well; only stop() makes an end final.
  if (code !== null) return { restart: true, reason: `exit code ${code}` };
  return { restart: true, reason: signal ? `signal ${signal}` : 'unknown' };
}

export function truncateLogText(text: string): string {
  // With 2100 characters cut is 52: the first 2048 stay and "…[truncated 52 chars]" follows, so
  // the result is slightly longer than the limit.
  const cut = text.length - BROWSER_MCP_LOG_TEXT_LIMIT;
  return cut > 0 ? `${text.slice(0, BROWSER_MCP_LOG_TEXT_LIMIT)}…[truncated ${cut} chars]` : text;
}

export const browserMcp = new BrowserMcp();
