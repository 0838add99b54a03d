import { mayLeadInside } from '../../network';
import { patientDispatcher } from '../patientDispatcher';
import { GatewayError } from './errors';

/** After "see other" the talk would have been taken already. */
const REDIRECTS = [301, 302, 307, 308];
const MOST_HOPS = 5;

/**
 * Posts a talk to a gateway. One that isn't at home may redirect it within its own host alone, as from http to https:
 * elsewhere the talk would need another key, and might land in the user's own network. The address that counts is that of
 * the settings; what gets connected may be a proxy.
 */
export async function postTalk(
  address: string,
  { apiKey, ...init }: { apiKey: string; headers: Record<string, string>; body: string; signal: AbortSignal },
): Promise<Response> {
  const gateway = new URL(address);
  let url = gateway;
  for (let hops = 0; ; hops++) {
    const isOwn = url.origin === gateway.origin || (isSameHost(url, gateway) && url.protocol === 'https:');
    const key = isOwn ? { Authorization: `Bearer ${apiKey}` } : {};
    // Looked up anew for every call: the application puts a wrapper around it that repairs chat bodies.
    const response = await globalThis.fetch(url.href, {
      ...init,
      method: 'POST',
      headers: { ...init.headers, ...key },
      redirect: 'manual',
      dispatcher: patientDispatcher(),
    } as RequestInit);
    const target = response.headers.get('location');
    if (!REDIRECTS.includes(response.status) || !target || hops === MOST_HOPS) return response;
    if (!URL.canParse(target, url)) return response;
    await response.body?.cancel();
    url = new URL(target, url);
    if (isSameHost(url, gateway) || (await mayLeadInside(gateway))) continue;
    const moved = url.origin + url.pathname.replace(/\/chat\/completions\/?$/, '');
    throw new GatewayError(`The model gateway leads to another address: ${moved}`, { passing: false });
  }
}

const isSameHost = (first: URL, second: URL) => first.hostname === second.hostname;
