import type { ChildProcess } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { succeeds } from '../../../common/errors';
import type { ServerCookie } from '../../../platform/desktop';
import { request } from '../../remote';
import { spawnZeravurarusCli, stopZeravurarusCli } from '../commandLine/commandLine';
import { isFree, reservePort } from './reservePort';

const START_MS = 30_000;
const PAUSE_MS = 500;
const PROBE_MS = 1000;
const KEPT_OUTPUT = 4000;

export interface Preview {
  port: number;
  address: string;
  /** The server answers only who shows it. */
  cookie: ServerCookie;
  process: ChildProcess;
  /** Resolves with its exit code when the server has ended, whoever ended it; null after a signal. */
  ended: Promise<number | null>;
  stop(): Promise<unknown>;
}

/** Starts the live preview of a workspace; ready when it answers. After a failure or an abort no process is left. */
export async function startPreview(workspace: string, signal: AbortSignal): Promise<Preview> {
  for (;;) {
    const { port, release } = await reservePort();
    try {
      signal.throwIfAborted();
      return await serve(workspace, port, signal, release);
    } catch (error) {
      release();
      // Until the server listens another program can take its port.
      if (signal.aborted || (await isFree(port))) throw error;
    }
  }
}

async function serve(
  workspace: string,
  port: number,
  signal: AbortSignal,
  release: () => void,
): Promise<Preview> {
  const address = `http://localhost:${port}`;
  const child = spawnZeravurarusCli(workspace, ['preview', '--port', String(port)]);
  let output = '';
  /** Also tells that it is our own server which answers at the port. */
  let secret: string | undefined;
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output = (output + text).slice(-KEPT_OUTPUT);
      secret ??= /shown at .* cookie film=(\w+)\n/.exec(output)?.[1];
    });
  }
  const ended = new Promise<number | null>((resolve) => {
    child.once('error', () => resolve(null));
    child.once('close', resolve);
  });
  void ended.then(release);
  const stop = () => {
    stopZeravurarusCli(child);
    return ended;
  };

  const startup = new AbortController();
  const failure = new Promise<never>((_, reject) => {
    child.once('error', ({ message }) => {
      reject(new Error(`Failed to start Zeravuraru Studio server: ${message}`));
    });
    child.once('close', (code) => {
      const reason = output.trim() && `:\n${output.trim()}`;
      reject(
        new Error(`Zeravuraru Studio preview server exited early (code: ${code ?? 'unknown'})${reason}`),
      );
    });
    signal.addEventListener('abort', () => reject(signal.reason), { signal: startup.signal });
  });
  try {
    await Promise.race([failure, waitForPreviewServer(address, () => secret !== undefined, startup.signal)]);
    return { port, address, cookie: { name: 'film', value: secret! }, process: child, ended, stop };
  } catch (error) {
    await stop();
    throw error;
  } finally {
    startup.abort();
  }
}

/** `isShown` tells that it is our own server which answers there. */
async function waitForPreviewServer(
  address: string,
  isShown: () => boolean,
  isOver: AbortSignal,
): Promise<void> {
  const deadline = Date.now() + START_MS;
  while (!isOver.aborted) {
    if (isShown() && (await succeeds(request(address, { method: 'HEAD', headersWithin: PROBE_MS })))) return;
    if (Date.now() > deadline) {
      throw new Error(`Zeravuraru preview server did not start within ${START_MS}ms at ${address}`);
    }
    await sleep(PAUSE_MS);
  }
}
