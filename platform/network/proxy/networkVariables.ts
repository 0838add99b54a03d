import { readExempt } from './proxyFor';
import { isOnThisMachine, readProxies } from './readProxies';

const THIS_MACHINE = ['localhost', '127.0.0.1', '::1'];

/**
 * What a program that the studio starts must know of the network, beside its own variables, which win however they are
 * written. It may speak with another one on this machine, and not know the way round a proxy there.
 */
export function networkVariables(own: Record<string, string> = {}): Record<string, string> {
  const variables: Record<string, string | undefined> = {
    NODE_EXTRA_CA_CERTS: process.env.NODE_EXTRA_CA_CERTS,
  };
  const proxies = readProxies().filter((proxy) => !isOnThisMachine(proxy));
  for (const { variable } of proxies) variables[variable] = process.env[variable];
  if (proxies.length > 0) {
    const exempt = [...new Set([...readExempt(), ...THIS_MACHINE])].join(',');
    variables.NO_PROXY = exempt;
    variables.no_proxy = exempt;
  }
  const names = Object.keys(own).map((name) => name.toLowerCase());
  return Object.fromEntries(
    Object.entries(variables).flatMap(([name, value]) =>
      value && !names.includes(name.toLowerCase()) ? [[name, value]] : [],
    ),
  );
}
