import { timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js';
import { WebSocketServer } from 'ws';
import { BROWSER_PATH, EXTENSION_ID, EXTENSION_PATH, SERVER_NAME } from '../protocol';
import type { Visitor } from './BrowserChoice';
import { BrowserLink } from './BrowserLink';
import { createToolServer } from './createToolServer';

/** A file of 80 MiB, as text, on its way from a page. */
const LARGEST_MESSAGE = 256 * 1024 ** 2;
/**
 * Written in the headers handler and read by readCookie: both have to use the same name.
 */
const COOKIE = 'tessaloom-browser';
/** An extension gets it back only so. Browsers keep none for longer than 400 days. */
const COOKIE_RULES = `Path=${EXTENSION_PATH}; HttpOnly; Secure; SameSite=None; Max-Age=${400 * 24 * 3600}`;

export interface ServerOptions {
  /** Any free one for 0. */
  port: number;
  token: string;
  /** Keeps which browser publishes. */
  choiceFile?: string;
}

export interface RunningServer {
  port: number;
  browser: BrowserLink;
  stop(): void;
}

/** Tool clients on one side, the extension in the user's browser on the other. Only who knows the token is answered. */
export async function startServer({ port, token, choiceFile }: ServerOptions): Promise<RunningServer> {
  const browser = new BrowserLink(token, choiceFile);
  // A session lives as long as its event stream: entered on GET, removed when that response
  // closes.
  const sessions = new Map<string, SSEServerTransport>();

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1');
    // Tool clients have no origin: this is a web page.
    if (request.headers.origin) return refuse(response, 403);
    // Comes before the token check, so that a caller can find out whether the server runs without
    // knowing the token.
    if (pathname === '/ping') {
      response.setHeader('Content-Type', 'application/json');
      response.end(JSON.stringify({ status: 'ok', name: SERVER_NAME }));
      return;
    }
    if (pathname !== '/mcp' && pathname !== BROWSER_PATH) return refuse(response, 404);
    // Only the Authorization header counts; a token in the query is answered with 401.
    if (!knowsToken(request, token)) return refuse(response, 401);
    if (pathname === BROWSER_PATH) {
      response.end(JSON.stringify({ isLinked: browser.isLinked }));
      return;
    }
    if (request.method === 'GET') {
      const transport = new SSEServerTransport('/mcp', response);
      // Entered before connect, which tells the client its session id: a quick POST must already
      // find the session.
      sessions.set(transport.sessionId, transport);
      response.on('close', () => sessions.delete(transport.sessionId));
      await createToolServer(browser).connect(transport);
      return;
    }
    const session = sessions.get(searchParams.get('sessionId') ?? '');
    if (request.method !== 'POST' || !session) return refuse(response, 404);
    // Read here, since the transport takes no more than 4 MB: an article brings its pictures.
    await session.handlePostMessage(request, response, await json(request));
  }

  const server = createServer((request, response) => {
    // Failures of the async answer, such as a body that is not JSON, end up here. Once headers are
    // out, as with an open event stream, no status can be sent any more and the error is only
    // logged.
    answer(request, response).catch((error) => {
      console.error('A request failed:', error);
      if (!response.headersSent) refuse(response, 400);
    });
  });
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: LARGEST_MESSAGE,
    perMessageDeflate: false,
  });
  // Carries the visitor from the upgrade to the headers event, which is given only the request.
  // Being weak, it keeps no finished request alive.
  const visitors = new WeakMap<IncomingMessage, Visitor>();
  sockets.on('headers', (headers, request) => {
    headers.push(`Set-Cookie: ${COOKIE}=${visitors.get(request)?.id}; ${COOKIE_RULES}`);
  });
  server.on('upgrade', async (request, socket, head) => {
    // Attached before the first await, since an error on a socket without a listener would end the
    // process.
    socket.on('error', () => socket.destroy());
    const isExtension = request.headers.origin === `chrome-extension://${EXTENSION_ID}`;
    if (!isExtension || request.url !== EXTENSION_PATH) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    const visitor = await browser.recognize(readCookie(request));
    // Has to precede handleUpgrade, which fires the headers event while it writes its response.
    visitors.set(request, visitor);
    sockets.handleUpgrade(request, socket, head, (connection) => browser.meet(connection, visitor));
  });
  // A port in use is reported as an event, not thrown, so it is turned into a rejection of
  // startServer.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    browser,
    // close only stops new connections and waits for open ones, so event streams are cut as well.
    // Upgraded sockets no longer count among the HTTP server's connections and are ended one by
    // one.
    stop() {
      for (const socket of sockets.clients) socket.terminate();
      server.close();
      server.closeAllConnections();
    },
  };
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status).end();
}

function readCookie({ headers }: IncomingMessage): string | undefined {
  // Takes a whole cookie of this name only: a longer name ending in it does not match, and a value
  // of 65 signs yields undefined rather than its first 64.
  return new RegExp(`(?:^|; *)${COOKIE}=([\\w-]{1,64})(?:;|$)`).exec(headers.cookie ?? '')?.[1];
}

function knowsToken({ headers }: IncomingMessage, token: string): boolean {
  const given = Buffer.from(headers.authorization ?? '');
  const right = Buffer.from(`Bearer ${token}`);
  // timingSafeEqual throws on buffers of different length, so the lengths are compared first.
  return given.length === right.length && timingSafeEqual(given, right);
}
