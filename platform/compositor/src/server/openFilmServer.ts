import { randomBytes } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { PageAddress } from '../engine/Engine';
import { knowsSecret } from './knowsSecret';
import { refuse, type Site } from './Site';

/** Serves the page to the browsers of one render. Only they hold the secret; ports do not keep others out. */
export async function openFilmServer(site: Site): Promise<PageAddress & { close(): void }> {
  const secret = randomBytes(24).toString('hex');
  const server = createServer((request, response) => {
    // A request for another server: the browsers have this one as their proxy, and it fetches nothing.
    if (!knowsSecret(request, secret) || !request.url?.startsWith('/')) return refuse(response, 403);
    site.answer(request, response).catch(() => {
      if (response.headersSent) response.destroy();
      else refuse(response, 404);
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    origin: `http://127.0.0.1:${port}`,
    secret,
    close: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}
