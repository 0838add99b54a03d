import { createWriteStream } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { get as getHttp, type IncomingMessage, type RequestOptions } from 'node:http';
import { get as getHttps } from 'node:https';
import { isIP } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { urlToHttpOptions } from 'node:url';
import { proxyAgentFor } from './proxy/proxyAgentFor';
import { proxyFor } from './proxy/proxyFor';
import { AddressRefused, isPrivateAddress, lookupPublic } from './publicAddress';

/** Fetches a public web address into `file`, or what a "data:" address carries in itself. */
export async function downloadPublic(address: string, file: string, signal?: AbortSignal): Promise<void> {
  const url = new URL(address);
  if (url.protocol === 'data:') return writeFile(file, Buffer.from(await (await fetch(url)).arrayBuffer()));
  return pipeline(await openPublic(address, signal), createWriteStream(file), { signal });
}

/** The answer of a public web address, still to be read. Fails for any status but 200. */
export async function openPublic(address: string, signal?: AbortSignal): Promise<IncomingMessage> {
  let url = new URL(address);
  for (let hops = 0; hops < 6; hops++) {
    const answer = await ask(url, signal);
    const { statusCode = 0, headers } = answer;
    if (statusCode >= 300 && statusCode < 400 && headers.location) {
      answer.resume();
      url = new URL(headers.location, url);
      continue;
    }
    if (statusCode === 200) return answer;
    answer.resume();
    throw new Error(`the server answered ${statusCode}`);
  }
  throw new Error('it is redirected without end');
}

async function ask(url: URL, signal?: AbortSignal): Promise<IncomingMessage> {
  const host = url.hostname.replace(/^\[|\]$/g, '');
  // A number is connected to without a look-up.
  if (isIP(host) && isPrivateAddress(host)) throw new AddressRefused();
  if (!/^https?:$/.test(url.protocol)) throw new Error('only web addresses can be fetched');
  const { first, ...way } = await wayTo(url);
  const get = first.protocol === 'https:' ? getHttps : getHttp;
  return new Promise((resolve, reject) => {
    const request = get(first, { ...way, timeout: 20_000, signal }, resolve);
    request.on('timeout', () => request.destroy(new Error('the server does not answer')));
    request.on('error', reject);
  });
}

/** Whom to ask first, and how. Many proxies open tunnels to encrypted places alone, and fetch the others themselves. */
async function wayTo(url: URL): Promise<RequestOptions & { first: URL }> {
  const proxy = url.protocol === 'http:' ? await proxyFor(url) : undefined;
  if (!proxy) return { first: url, agent: await proxyAgentFor(url), lookup: lookupPublic };
  const { address, authorization } = proxy;
  return {
    first: new URL(address),
    path: url.origin + url.pathname + url.search,
    auth: urlToHttpOptions(url).auth,
    headers: { Host: url.host, ...(authorization && { 'Proxy-Authorization': authorization }) },
  };
}
