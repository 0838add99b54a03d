import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** The system's tables of its connections; only Linux has them. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];

/**
 * Whether somebody else who is logged in to this machine holds the other end of a loopback connection. False where
 * the system does not tell.
 */
export function isOfAnotherUser({ localPort = 0, remotePort = 0 }: Socket): boolean {
  const isTheirEnd = (line: string) => {
    const [, local = '', remote = ''] = line.trim().split(/\s+/);
    return local.endsWith(hexadecimal(remotePort)) && remote.endsWith(hexadecimal(localPort));
  };
  const end = TABLES.flatMap(readLines).find(isTheirEnd);
  const user = end?.trim().split(/\s+/)[7];
  return user !== undefined && Number(user) !== process.getuid?.();
}

const hexadecimal = (port: number) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`;

function readLines(file: string): string[] {
  try {
    return readFileSync(file, 'utf8').split('\n');
  } catch {
    return [];
  }
}
