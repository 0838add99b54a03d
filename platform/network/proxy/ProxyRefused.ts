import type { NamedProxy } from './readProxies';

/** A proxy lets nothing through to an address: it was never asked. */
export class ProxyRefused extends Error {
  override readonly name = 'ProxyRefused';
  readonly code: 'PROXY_LOGIN' | 'PROXY_ADDRESS' | 'PROXY_FAILED';

  constructor(status: number, { variable }: Pick<NamedProxy, 'variable'>, cause?: unknown) {
    const what = status === 407 ? 'name or password' : 'address';
    super(`The proxy in ${variable} refused the ${what} (HTTP ${status})`, { cause });
    // The last one may pass: the proxy itself has reached nobody.
    this.code = status === 407 ? 'PROXY_LOGIN' : status >= 500 ? 'PROXY_FAILED' : 'PROXY_ADDRESS';
  }
}

/** What the library says of a refusal, which has neither a code nor an end that tells it from a request given up. */
const REFUSAL = /^Proxy (?:response|Authentication Required) \((\d{3})\)/;

export function explainRefusal(error: Error, proxy: NamedProxy): Error {
  const [, status] = REFUSAL.exec(error.message) ?? [];
  return status ? new ProxyRefused(Number(status), proxy, error) : error;
}
