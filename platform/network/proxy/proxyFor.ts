import { connect } from 'node:net';
import { hostOf, isAtHome } from '../isAtHome';
import { isOnThisMachine, type NamedProxy, readProxies } from './readProxies';

const TRIAL_MS = 1000;
/** On Windows it takes two seconds to find nobody there. */
const SILENCE_KEPT_MS = 5000;

/** Proxies on this machine at which nobody listened, and until when that is believed. */
const silent = new Map<string, number>();

/**
 * Which way an address goes: through this proxy, or directly. Proxies that the environment names are for what lies outside,
 * and one on this machine is passed over while its program is closed.
 */
export async function proxyFor(address: string | URL): Promise<NamedProxy | undefined> {
  const url = new URL(address);
  const [proxy] = /^(?:https?|wss?):$/.test(url.protocol) ? readProxies(url) : [];
  if (!proxy || isExempt(url)) return undefined;
  if (isOnThisMachine(proxy) && !(await isListening(proxy))) return undefined;
  return (await isAtHome(url)) ? undefined : proxy;
}

/** Whether NO_PROXY names the host, or a name above it. */
function isExempt(url: URL): boolean {
  const host = hostOf(url);
  const port = url.port || (/^(?:https|wss):$/.test(url.protocol) ? '443' : '80');
  const covers = (entry: string) => {
    const name = entry.replace(/^\[|\]$/g, '').replace(/^\*?\./, '');
    return name === '*' || host === name || host.endsWith(`.${name}`);
  };
  return readExempt().some(
    (entry) => covers(entry) || (entry.endsWith(`:${port}`) && covers(entry.slice(0, -port.length - 1))),
  );
}

export function readExempt(): string[] {
  const { no_proxy, NO_PROXY } = process.env;
  return (no_proxy || NO_PROXY || '')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);
}

async function isListening({ address }: NamedProxy): Promise<boolean> {
  if ((silent.get(address) ?? 0) > Date.now()) return false;
  const url = new URL(address);
  const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
  const isThere = await new Promise<boolean>((answer) => {
    const socket = connect({ host: hostOf(url), port, timeout: TRIAL_MS });
    const end = (listens: boolean) => () => {
      socket.destroy();
      answer(listens);
    };
    socket.on('connect', end(true)).on('error', end(false)).on('timeout', end(false));
  });
  if (!isThere) silent.set(address, Date.now() + SILENCE_KEPT_MS);
  return isThere;
}
