/*
 * Downloads a web address into a file while keeping to public addresses, also across redirects.
 * Each hop goes through `ask`, which tests a numeric host itself and leaves a name to
 * `lookupPublic`, run when the connection is made. Both rely on the same block list.
 */
import { lookup } from 'node:dns';
import { createWriteStream } from 'node:fs';
import { get as getHttp, type IncomingMessage } from 'node:http';
import { get as getHttps } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { pipeline } from 'node:stream/promises';

/** Addresses of this machine and of private networks: a page must not reach them through a download. */
const PRIVATE = new BlockList();
for (const [network, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  PRIVATE.addSubnet(network, bits, 'ipv4');
}
// The first entry covers both :: and ::1. The second holds IPv4 addresses inside IPv6 ones, which
// could otherwise carry a private address past the list.
for (const [network, bits] of [
  ['::', 127],
  ['64:ff9b::', 96],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  PRIVATE.addSubnet(network, bits, 'ipv6');
}

export function isPublicAddress(ip: string): boolean {
  // `isIP` gives 0 for what is not an address, and that counts as not public.
  const version = isIP(ip);
  return version !== 0 && !PRIVATE.check(ip, version === 4 ? 'ipv4' : 'ipv6');
}

/** The check stands where the connection takes its address, so a name cannot change its meaning in between. */
const lookupPublic: LookupFunction = (host, options, done) => {
  // Asks for all addresses even if the caller wants one, since a single private one among them
  // refuses the name.
  lookup(host, { ...options, all: true }, (error, found) => {
    if (error) return done(error, []);
    if (!found.every(({ address }) => isPublicAddress(address))) {
      return done(new Error('it lies in a private network'), []);
    }
    // The answer must have the form the caller asked for: the list, or one address with its
    // family.
    return options.all ? done(null, found) : done(null, found[0]!.address, found[0]!.family);
  });
};

/** Fetches a public web address into `file`. */
export async function downloadPublic(address: string, file: string): Promise<void> {
  let url = new URL(address);
  // Six requests at most: the first and five redirects.
  for (let hops = 0; hops < 6; hops++) {
    const answer = await ask(url);
    const { statusCode = 0, headers } = answer;
    if (statusCode >= 300 && statusCode < 400 && headers.location) {
      // Discards the unread body, which would otherwise hold the connection.
      answer.resume();
      // A location may be relative, so it is resolved against the address that sent it.
      url = new URL(headers.location, url);
      continue;
    }
    if (statusCode !== 200) {
      answer.resume();
      throw new Error(`the server answered ${statusCode}`);
    }
    return pipeline(answer, createWriteStream(file));
  }
  throw new Error('it is redirected without end');
}

function ask(url: URL): Promise<IncomingMessage> {
  // A URL keeps the brackets of an IPv6 host, which `isIP` does not accept: "[::1]" becomes "::1".
  const host = url.hostname.replace(/^\[|\]$/g, '');
  // A number is connected to without a look-up.
  if (isIP(host) && !isPublicAddress(host)) throw new Error('it lies in a private network');
  if (!/^https?:$/.test(url.protocol)) throw new Error('only web addresses can be fetched');
  const get = url.protocol === 'https:' ? getHttps : getHttp;
  return new Promise((resolve, reject) => {
    const request = get(url, { lookup: lookupPublic, timeout: 20_000 }, resolve);
    // The timeout is just an event and closes nothing; destroying the request with an error leads
    // to the rejection below.
    request.on('timeout', () => request.destroy(new Error('the server does not answer')));
    request.on('error', reject);
  });
}
