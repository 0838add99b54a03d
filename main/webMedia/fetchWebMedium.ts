import { isHostAllowed } from '../../common/webMedia';
import { AddressRefused } from '../../platform/network';
import { NoAnswer, type RequestOptions, request } from '../remote';
import { findWebMediaHosts } from './webMediaHosts';

const MOST_HOPS = 6;
const ANSWER_MS = 30_000;
const LOOK_MS = 5000;

/**
 * Fetches a medium that a text or a canvas names: at every hop from an allowed host alone, and from a public address.
 * Nothing of the account goes along.
 */
export async function fetchWebMedium(address: URL, options: RequestOptions): Promise<Response> {
  const { all, own } = await findWebMediaHosts();
  const checkHop = (url: URL) => {
    if (!isHostAllowed(url, all)) throw new AddressRefused(`Media of ${url.host} are not allowed`);
  };
  return walk(address, own, { ...options, headersWithin: ANSWER_MS, checkHop });
}

/** The hosts that take part when an address is fetched: many lead on to another one, where their files lie. */
export async function findHostsOnTheWay(address: URL): Promise<string[]> {
  const { own } = await findWebMediaHosts();
  const hosts = [address.host];
  const checkHop = ({ host }: URL) => void hosts.push(host);
  try {
    const response = await walk(address, own, { within: LOOK_MS, checkHop });
    await response.body?.cancel();
  } catch {
    // Whatever is wrong shows where the medium should be.
  }
  return [...new Set(hosts)];
}

/** Each hop is a request of its own, since only the user's own services may lie in a private network. */
async function walk(start: URL, own: readonly string[], options: RequestOptions): Promise<Response> {
  let url = start;
  for (let hops = 0; hops < MOST_HOPS; hops++) {
    const response = await request(url, { ...options, redirects: 0, publicOnly: !own.includes(url.host) });
    const target = response.headers.get('location');
    if (response.status < 300 || response.status >= 400 || !target) return response;
    await response.body?.cancel();
    if (!URL.canParse(target, url)) throw new NoAnswer('The redirect names no valid address');
    url = new URL(target, url);
  }
  throw new NoAnswer('It is redirected without end');
}
