import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type systemPaths from 'node:path';
import { extname, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { type WebSocket, WebSocketServer } from 'ws';
import { contentTypeOf, resolveInside } from '../../files';
import type { SchemeAnswer, Schemes } from '../Schemes';
import { refusalFor } from './guard';
import { pagePolicy } from './pagePolicy';

/** Every window's page has this address, whatever the server's port: its local storage stays. */
export const PAGE_HOST = 'studio.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

const MAX_MESSAGE = 1024 ** 3;

/** The build names what lies here after its content. */
const LASTING_FILES = '/assets/';
/** What a page needs to run it asks for at once. */
const QUIET_MS = 30;

const PAGE_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
};

/** Posts what a page had to say when it went, since its socket closes with it. */
const WORKER = `addEventListener('message', (event) => {
  const { address, frame } = event.data;
  event.waitUntil(fetch(address, { method: 'POST', body: frame }));
});
addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(fetch(event.notification.data, { method: 'POST' }));
});`;

export interface PageServerOptions {
  folder: string;
  schemes: Schemes;
  icon?: string;
  /** Pages get a policy with it, in which media come from these sources. */
  mediaSources?: readonly string[];
  /** Pages of the layer itself, by name: `/~shell/<name>`. */
  pages: Record<string, string>;
  /** Who takes the socket that a page opens with these parameters; nobody refuses it. */
  takesSocket(parameters: URLSearchParams): ((socket: WebSocket) => void) | undefined;
  /** Who takes what a page posts on its way out. */
  takesPost(parameters: URLSearchParams): ((body: Uint8Array) => void) | undefined;
}

/** The loopback server behind every window: page files, scheme content and the windows' sockets. */
export class PageServer {
  private readonly server: Server;
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE });
  private pageReady: Promise<unknown> = Promise.resolve();
  private filesUnderWay = 0;
  private reportPageSent = () => {};
  /** Resolves when the first page has been sent, with all that it asked for at once. */
  readonly pageSent = new Promise<void>((resolve) => {
    this.reportPageSent = resolve;
  });

  constructor(private readonly options: PageServerOptions) {
    this.server = createServer((request, response) => {
      this.answer(request, response).catch(() => response.destroy());
    });
    this.server.on('upgrade', (request, socket, head) => {
      // From here on nobody else listens, and a connection that is reset must not end the program.
      socket.on('error', () => socket.destroy());
      const [path, parameters] = splitAddress(request);
      const own =
        path === '/~shell/socket' &&
        // A frame inside the page may be of the same site without being the page.
        request.headers.origin === PAGE_ORIGIN &&
        !refusalFor(request, [PAGE_HOST]);
      const take = own ? this.options.takesSocket(parameters) : undefined;
      if (take) this.sockets.handleUpgrade(request, socket, head, take);
      else socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
    });
  }

  async listen(): Promise<number> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(0, '127.0.0.1', resolve);
    });
    return (this.server.address() as AddressInfo).port;
  }

  /** Lets pages wait until the answered function is called: the bridge script must be in place first. */
  holdPages(): () => void {
    let letGo = () => {};
    const ready = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    this.pageReady = Promise.all([this.pageReady, ready]);
    return letGo;
  }

  async close(): Promise<void> {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [path, parameters] = splitAddress(request);
    if (path === '/~shell/post' && request.method === 'POST' && request.headers.host === PAGE_HOST) {
      // Its key is in the address: a worker that outlives the last window no longer has the cookie.
      const take = this.options.takesPost(parameters);
      take?.(await readBody(request));
      response.writeHead(take ? 204 : 403).end();
      return;
    }
    const refusal = refusalFor(request, [PAGE_HOST]);
    if (refusal) {
      response.writeHead(refusal.status, { 'Content-Type': 'text/plain' }).end(refusal.text);
      return;
    }
    const scheme = /^\/~([^/]+)\/(.*)$/s.exec(request.url ?? '');
    if (path.startsWith('/~shell/')) await this.sendOwnPage(path.slice('/~shell/'.length), response);
    else if (scheme) await this.sendSchemeContent(scheme[1]!, scheme[2]!, request, response);
    else {
      this.filesUnderWay++;
      await this.sendPageFile(path, request, response).finally(() => {
        this.filesUnderWay--;
        setTimeout(() => this.filesUnderWay === 0 && this.reportPageSent(), QUIET_MS);
      });
    }
  }

  private async sendOwnPage(name: string, response: ServerResponse): Promise<void> {
    if (name === 'worker.js') {
      response.writeHead(200, { 'Content-Type': PAGE_TYPES['.js'] }).end(WORKER);
      return;
    }
    const page = this.options.pages[name];
    if (page) await this.pageReady;
    const policy = page && this.policyFor(page);
    response.writeHead(page ? 200 : 404, { 'Content-Type': PAGE_TYPES['.html'], ...policy }).end(page);
  }

  private async sendSchemeContent(
    scheme: string,
    rest: string,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    const gone = new AbortController();
    response.on('close', () => gone.abort());
    const answer = await this.options.schemes.answer(scheme, {
      url: `${scheme}://${rest}`,
      method: request.method as 'GET' | 'HEAD',
      headers: request.headers as Record<string, string | undefined>,
      signal: gone.signal,
    });
    // A project's HTML or SVG file opened as a document must not get at the page's bridge.
    const policy = answer.policy ? `sandbox allow-scripts; ${answer.policy}` : 'sandbox';
    const headers = { ...answer.headers, 'Content-Security-Policy': policy };
    await send({ ...answer, headers }, request, response);
  }

  private async sendPageFile(
    path: string,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    let file = fileOfPage(this.options.folder, path);
    let policy: Record<string, string> | undefined;
    if (path === '/') {
      await this.pageReady;
      file = join(this.options.folder, 'index.html');
      policy = this.policyFor(await readFile(file, 'utf8').catch(() => ''));
    }
    if (path === '/favicon.ico' && this.options.icon) file = this.options.icon;
    // Whole, since this process has much else to do while its first page waits for a script.
    const body = file && (await readFile(file).catch(() => undefined));
    if (!file || !body) {
      response.writeHead(404).end();
      return;
    }
    const headers = {
      'Content-Type': PAGE_TYPES[extname(file)] ?? contentTypeOf(file),
      'Content-Length': String(body.length),
      ...policy,
      // The browser also keeps what it has compiled, as long as it keeps the script.
      'Cache-Control': path.startsWith(LASTING_FILES) ? 'max-age=31536000, immutable' : 'no-cache',
    };
    await send({ status: 200, headers, body }, request, response);
  }

  private policyFor(html: string): Record<string, string> {
    const { schemes, mediaSources } = this.options;
    if (!mediaSources) return {};
    const policy = pagePolicy(html, { origin: PAGE_ORIGIN, schemes: schemes.names(), mediaSources });
    return { 'Content-Security-Policy': policy };
  }
}

/** The file of the built page that an address names; nothing for one that leads out of its folder. */
export function fileOfPage(folder: string, path: string, paths?: typeof systemPaths): string | undefined {
  try {
    // Windows takes "//assets/page.js" for a folder that another computer shares.
    return resolveInside(folder, decodeURIComponent(path).replace(/^\/+/, ''), paths);
  } catch {
    return undefined;
  }
}

async function send(
  { status, headers, body = '' }: SchemeAnswer,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  response.writeHead(status, headers);
  if (typeof body === 'string' || body instanceof Uint8Array) {
    response.end(body);
    return;
  }
  const stream = body instanceof Readable ? body : Readable.fromWeb(body as never);
  if (request.method === 'HEAD') {
    stream.destroy();
    response.end();
    return;
  }
  // A window that stops reading (a player that seeks) ends the stream early: nothing to report.
  await pipeline(stream, response).catch(() => response.destroy());
}

function splitAddress(request: IncomingMessage): [path: string, parameters: URLSearchParams] {
  const [path = '/', query] = (request.url ?? '/').split('?', 2);
  return [path, new URLSearchParams(query)];
}

async function readBody(request: IncomingMessage): Promise<Uint8Array> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks);
}
