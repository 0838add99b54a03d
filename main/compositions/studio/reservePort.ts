import { createServer } from 'node:net';

const FIRST_PORT = 3100;
const LAST_PORT = 3199;

const reserved = new Set<number>();

/** A port for a preview. It stays taken, for this process too, until it is released. */
export async function reservePort(): Promise<{ port: number; release(): void }> {
  for (let port = FIRST_PORT; port <= LAST_PORT; port++) {
    if (reserved.has(port)) continue;
    reserved.add(port);
    const release = () => void reserved.delete(port);
    if (await isFree(port)) return { port, release };
    release();
  }
  throw new Error('No available port found for Zeravuraru Studio');
}

/** "localhost" may mean either address. */
export async function isFree(port: number): Promise<boolean> {
  return (await canListen(port, '127.0.0.1')) && (await canListen(port, '::1'));
}

function canListen(port: number, host: string): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer();
    server.once('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(code !== 'EADDRINUSE' && code !== 'EACCES'),
    );
    server.listen(port, host, () => server.close(() => resolve(true)));
  });
}
