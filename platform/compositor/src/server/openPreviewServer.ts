import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { assetsFolder } from '../assets';
import { messageOf, Problem } from '../Problem';
import { isOfAnotherUser } from './isOfAnotherUser';
import { knowsSecret } from './knowsSecret';
import { refuse, type Site, send } from './Site';

/**
 * The player at "localhost", the film's page at "127.0.0.1": two origins on one port, so that the page's code
 * cannot take over the player. Both are for the preview's window alone, which holds the secret: in another browser the
 * page's code could send out what it reads here.
 */
export async function openPreviewServer(
  site: Site,
  port: number,
): Promise<{ secret: string; changed(): void }> {
  const secret = randomBytes(24).toString('hex');
  /** Through it the player's frame comes to the film. The page's code never sees this address. */
  const entry = `/enter/${randomBytes(24).toString('hex')}`;
  const watchers = new Set<ServerResponse>();
  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { host, 'sec-fetch-dest': destination } = request.headers;
    const isFilm = host === `127.0.0.1:${port}`;
    const isPlayer = host === `localhost:${port}`;
    const isOurs = isFilm || isPlayer || host === `[::1]:${port}`;
    if (!isOurs || isFromElsewhere(request, isFilm ? ['/', entry] : [])) return refuse(response, 403);
    // Whoever waits for the preview to start asks for this, and need not wait for the page.
    if (request.method === 'HEAD' && request.url === '/') return refuse(response, 200);
    if (isFilm && request.url === entry) {
      // In a frame of another site, browsers keep only such cookies.
      const cookie = `film=${secret}; Path=/; HttpOnly; Secure; SameSite=None; Partitioned`;
      return void response.writeHead(302, { Location: '/', 'Set-Cookie': cookie }).end();
    }
    if (!knowsSecret(request, secret)) return refuse(response, 403);
    if (!isPlayer && (!isFilm || destination === 'document')) {
      // A window opened under another name of this machine would show the film without its player.
      return void response.writeHead(302, { Location: `http://localhost:${port}/` }).end();
    }
    if (isFilm) return site.answer(request, response);
    switch (request.url) {
      case '/':
        response.setHeader('Content-Security-Policy', playerPolicy(port));
        return send(
          response,
          'text/html; charset=utf-8',
          await readFile(join(assetsFolder(), 'player.html')),
        );
      case '/film':
        return void response.writeHead(302, { Location: `http://127.0.0.1:${port}${entry}` }).end();
      case '/player.js':
        return send(response, 'text/javascript', await readFile(join(assetsFolder(), 'player.js')));
      case '/changes':
        response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-store' });
        response.write(': waiting\n\n');
        watchers.add(response);
        response.on('close', () => watchers.delete(response));
        return;
      default:
        return refuse(response, 404);
    }
  };

  const listen = (host: string): Promise<void> =>
    new Promise((resolve, reject) => {
      createServer((request, response) => {
        answer(request, response).catch((error) => {
          if (response.headersSent) response.destroy();
          else response.writeHead(500, { 'Content-Type': 'text/plain; charset=utf-8' }).end(messageOf(error));
        });
      })
        .on('connection', (socket) => void (isOfAnotherUser(socket) && socket.destroy()))
        .once('error', reject)
        .listen(port, host, resolve);
    });
  // "localhost" may mean either of the two; a machine without the newer one is well served by the first.
  for (const host of ['127.0.0.1', '::1']) {
    await listen(host).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') throw new Problem(`Port ${port} is in use by another program`);
      if (host === '127.0.0.1') throw error;
    });
  }
  return {
    secret,
    changed() {
      for (const watcher of watchers) watcher.write('data: changed\n\n');
    },
  };
}

/**
 * Requests that another site causes; the one across origins that we want is the player's for its frame. A service
 * worker counts as one: it would outlive this film and answer for the next one on the same port.
 */
function isFromElsewhere({ headers, url = '' }: IncomingMessage, framed: string[]): boolean {
  if (headers['service-worker']) return true;
  const site = headers['sec-fetch-site'] ?? 'none';
  if (site === 'none' || site === 'same-origin') return false;
  return !(framed.includes(url) && headers['sec-fetch-dest'] === 'iframe');
}

function playerPolicy(port: number): string {
  return [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'unsafe-inline'",
    "connect-src 'self'",
    `frame-src 'self' http://127.0.0.1:${port}`,
    "frame-ancestors 'none'",
  ].join('; ');
}
