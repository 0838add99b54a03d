import { createServer } from 'node:net';

/** Above these the system lends ports to whoever connects somewhere, or listens at any. */
const [FIRST, LAST] = [20_000, 32_000];

/** A port for a server that starts later: nobody is given it meanwhile. */
export async function findPort(): Promise<number> {
  for (;;) {
    const port = FIRST + Math.floor(Math.random() * (LAST - FIRST));
    const server = createServer();
    const isFree = await new Promise<boolean>((answer) => {
      server.once('error', () => answer(false));
      server.listen(port, '127.0.0.1', () => answer(true));
    });
    if (!isFree) continue;
    await new Promise((closed) => server.close(closed));
    return port;
  }
}
