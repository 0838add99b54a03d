import { isPlainObject, tryParseJson } from '../../../common/json';
import type { ProxyRouteConfig } from '../../../common/settings';

const USUAL_ENDPOINTS = ['/images/generations', '/audio/speech', '/video/generations'];
const DASHSCOPE_BASE_URL = 'https://dashscope.aliyuncs.com/compatible-mode/v1';

/** A new route, for the first of the usual endpoints that has none yet. */
export function createProxyRoute(routes: readonly ProxyRouteConfig[]): ProxyRouteConfig {
  const isFree = (endpoint: string) => routes.every((route) => route.endpoint !== endpoint);
  return {
    endpoint: USUAL_ENDPOINTS.find(isFree) ?? '/custom/endpoint',
    provider: 'dashscope',
    baseUrl: DASHSCOPE_BASE_URL,
    apiKey: '',
    model: '',
    enabled: true,
  };
}

/** The headers that a typed text stands for; nothing while it is no JSON object of texts. */
export function readExtraHeaders(text: string): Record<string, string> | undefined {
  if (!text.trim()) return {};
  const headers = tryParseJson(text);
  const isReadable =
    isPlainObject(headers) && Object.values(headers).every((value) => typeof value === 'string');
  return isReadable ? (headers as Record<string, string>) : undefined;
}
