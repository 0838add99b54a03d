import { execFile } from 'node:child_process';
import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { SERVER_NAME } from '../../../platform/browser-control/protocol';

const FREE_MS = 15_000;
const LOOK_MS = 500;
const PING_MS = 2000;
const PAUSE_MS = 250;
const END_MS = 300;

/**
 * Resolves when nobody listens on the port. A server that an earlier run has left there is ended; with any other
 * program it fails. `isGivenUp` tells that nobody needs the port any more.
 */
export async function freePort(port: number, isGivenUp: () => boolean): Promise<void> {
  const deadline = Date.now() + FREE_MS;
  let isReclaimed = false;
  while (Date.now() < deadline) {
    if (isGivenUp() || !(await isTaken(port))) return;
    if (!isReclaimed && (await isOurServer(port))) {
      console.log(`[BrowserMcp] reclaiming stale listener on port ${port}`);
      await endListeners(port);
      isReclaimed = true;
      await sleep(END_MS);
    } else {
      await sleep(PAUSE_MS);
    }
  }
  const text = `Browser MCP requires fixed port ${port}, but it is unavailable. Close any process using port ${port} and try again.`;
  throw Object.assign(new Error(text), { code: 'PORT_TAKEN' });
}

function isTaken(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ port, host: '127.0.0.1', timeout: LOOK_MS });
    const tell = (taken: boolean) => {
      socket.destroy();
      resolve(taken);
    };
    socket.on('connect', () => tell(true));
    socket.on('timeout', () => tell(false));
    socket.on('error', ({ code }: NodeJS.ErrnoException) => tell(code !== 'ECONNREFUSED'));
  });
}

/** Many programs answer a "ping", and none of them but ours may be ended. */
async function isOurServer(port: number): Promise<boolean> {
  try {
    const limit = { signal: AbortSignal.timeout(PING_MS) };
    const response = await fetch(`http://127.0.0.1:${port}/ping`, limit);
    const { status, name } = (await response.json()) as { status?: unknown; name?: unknown };
    return response.ok && status === 'ok' && name === SERVER_NAME;
  } catch {
    return false;
  }
}

async function endListeners(port: number): Promise<void> {
  const ids = new Set((await listListeners(port)).map(Number));
  for (const id of ids) {
    if (!id || id === process.pid) continue;
    try {
      process.kill(id, 'SIGTERM');
    } catch {} // it has gone, or is another user's
  }
}

async function listListeners(port: number): Promise<string[]> {
  const [program, ...args] =
    process.platform === 'win32'
      ? (['netstat', '-ano', '-p', 'tcp'] as const)
      : (['lsof', '-nP', `-iTCP:${port}`, '-sTCP:LISTEN', '-t'] as const);
  // Without the tool, nothing can be ended.
  const output = await promisify(execFile)(program, args, { windowsHide: true }).catch(() => undefined);
  const lines = (output?.stdout ?? '').split('\n').map((line) => line.trim());
  return process.platform === 'win32' ? readNetstat(lines, port) : lines;
}

/** "TCP    127.0.0.1:12307    0.0.0.0:0    LISTENING    4711" */
export function readNetstat(lines: string[], port: number): string[] {
  return lines.flatMap((line) => {
    const [, address, , state, id] = line.split(/\s+/);
    return address?.endsWith(`:${port}`) && state === 'LISTENING' && id ? [id] : [];
  });
}
