import { Agent, Dispatcher, Pool, ProxyAgent, setGlobalDispatcher } from 'undici';
import { explainRefusal } from './ProxyRefused';
import { proxyFor } from './proxyFor';
import { type NamedProxy, readProxies } from './readProxies';

/** How long to wait is for those to say who ask. */
const PATIENT = { headersTimeout: 0, bodyTimeout: 0 };

const agents = new Map<string, ProxyAgent>();

/** Sends each request the way that `proxyFor` names: through a proxy, or through the dispatcher given. */
export class ProxyDispatcher extends Dispatcher {
  constructor(private readonly direct: Dispatcher) {
    super();
  }

  override dispatch(request: Dispatcher.DispatchOptions, handler: Dispatcher.DispatchHandlers): boolean {
    if (readProxies().length === 0) return this.direct.dispatch(request, handler);
    proxyFor(String(request.origin))
      .then((proxy) =>
        proxy
          ? agentOf(proxy).dispatch(request, withReasons(handler, proxy))
          : this.direct.dispatch(request, handler),
      )
      .catch((error) => handler.onError?.(error));
    return true;
  }

  override close(...end: []): Promise<void> {
    return this.direct.close(...end);
  }

  override destroy(...end: []): Promise<void> {
    return this.direct.destroy(...end);
  }
}

/** Where the environment names a proxy, from now on all that asks through `fetch` goes by it. */
export function followProxies(): void {
  if (readProxies().length > 0) setGlobalDispatcher(new ProxyDispatcher(new Agent(PATIENT)));
}

function agentOf({ address, authorization }: NamedProxy): ProxyAgent {
  const key = `${address} ${authorization}`;
  const known = agents.get(key);
  if (known) return known;
  const agent = new ProxyAgent({
    ...PATIENT,
    uri: address,
    token: authorization,
    // Many offices open tunnels to encrypted places alone.
    proxyTunnel: false,
    factory: (origin: URL, options: object) => new Pool(origin, { ...options, ...PATIENT }),
  } as ProxyAgent.Options);
  agents.set(key, agent);
  return agent;
}

/** The handler with a proxy's refusal told as such. It keeps its state in itself, so it stays one object. */
function withReasons(handler: Dispatcher.DispatchHandlers, proxy: NamedProxy): Dispatcher.DispatchHandlers {
  return Object.assign(Object.create(handler), {
    onError(this: object, error: Error) {
      handler.onError?.call(this, explainRefusal(error, proxy));
    },
  });
}
