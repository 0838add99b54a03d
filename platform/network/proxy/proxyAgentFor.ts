import type { HttpsProxyAgent } from 'https-proxy-agent';
import { proxyFor } from './proxyFor';

const agents = new Map<string, HttpsProxyAgent<string>>();

/** For libraries with connections of their own: what takes them through the proxy, where `proxyFor` names one. */
export async function proxyAgentFor(address: string | URL): Promise<HttpsProxyAgent<string> | undefined> {
  const proxy = await proxyFor(address);
  if (!proxy) return undefined;
  const { address: way, authorization } = proxy;
  const key = `${way} ${authorization}`;
  let agent = agents.get(key);
  if (!agent) {
    const { HttpsProxyAgent } = await import('https-proxy-agent');
    const headers = authorization ? { 'Proxy-Authorization': authorization } : undefined;
    agent = new HttpsProxyAgent(way, { keepAlive: true, headers });
    agents.set(key, agent);
  }
  return agent;
}
