import type { IncomingMessage } from 'node:http';

/** Whether a film's server is asked by the browser that was opened for it. Any other on this machine finds its port, too. */
export function knowsSecret({ headers }: IncomingMessage, secret: string): boolean {
  return headers.cookie?.split(/;\s*/).includes(`film=${secret}`) ?? false;
}
