/*
 * Maps an endpoint and a request body to a gateway address and body. Enabled routes are found by
 * their endpoint, and each is handled in one of two ways: an asynchronous route always goes to the
 * video address with a filtered body, while any other keeps its endpoint and passes the body on.
 * Whether the caller polls is decided separately, by provider and endpoint.
 */
import { isPlainObject } from '../../../common/json';
import { DEFAULT_PROXY_ROUTES, type ProxyRouteConfig } from '../../../common/settings';
import { gatewayUrl } from '../../remote';

type Body = Record<string, unknown>;

export interface ResolvedProxyRoute {
  route: ProxyRouteConfig;
  mappedUrl: string;
  mappedBody: Body;
  /** How the caller gets its answer: at once, or by asking for a task. */
  method: 'async-poll' | 'fetch';
}

/** Turns an endpoint and a request into the gateway's address and body. Sends nothing itself. */
export class ProxyRouter {
  private readonly routes: ReadonlyMap<string, ProxyRouteConfig>;

  constructor(routes: readonly ProxyRouteConfig[] = DEFAULT_PROXY_ROUTES) {
    // Where two enabled routes share an endpoint, the later one in the list wins.
    this.routes = new Map(routes.filter(({ enabled }) => enabled).map((route) => [route.endpoint, route]));
  }

  /** Nothing when no enabled route has the endpoint. */
  resolve(endpoint: string, body: Body): ResolvedProxyRoute | undefined {
    const route = this.routes.get(endpoint);
    if (!route) return undefined;
    const isPolled = route.provider === 'newapi' && endpoint === '/video/generations';
    return {
      route,
      mappedUrl: this.mapUrl(route, endpoint),
      mappedBody: this.mapBody(route, body),
      method: isPolled ? 'async-poll' : 'fetch',
    };
  }

  mapUrl(route: ProxyRouteConfig, endpoint: string): string {
    // The base address may already end in /v1/; the result still holds that part once.
    return gatewayUrl(route.baseUrl, `/v1${isAsynchronous(route) ? '/video/generations' : endpoint}`);
  }

  mapBody(route: ProxyRouteConfig, body: Body): Body {
    // On a plain route a model in the body overrides the route's, because it is spread last. On an
    // asynchronous one the route's model stands.
    return isAsynchronous(route) ? asynchronousBody(route, body) : { model: route.model, ...body };
  }

  getTaskUrl(route: ProxyRouteConfig, externalTaskId: string): string {
    // Encoding keeps the id within one path segment: a/b becomes a%2Fb.
    return gatewayUrl(route.baseUrl, `/v1/video/generations/${encodeURIComponent(externalTaskId)}`);
  }
}

function isAsynchronous({ provider, extraHeaders }: ProxyRouteConfig): boolean {
  // Any value of the header that is not empty will do; its content is not compared.
  return provider === 'newapi' && !!extraHeaders?.['X-DashScope-Async'];
}

/** The gateway refuses keys that it does not know, so only these go out, each when it says something. */
function asynchronousBody({ model }: ProxyRouteConfig, body: Body): Body {
  const isText = (value: unknown) => typeof value === 'string' && value !== '';
  const isFilledList = (value: unknown) => Array.isArray(value) && value.length > 0;
  const isPresent = (value: unknown) => value !== undefined && value !== null;
  const metadata = metadataOf(body);
  // A single image goes out only when there is no filled list of images. A size, duration, width
  // or height of 0 is dropped as unset, whereas a seed of 0 and a usePersonalQueue of false are
  // real choices and stay. A new body field reaches the gateway only once it has a row here.
  const kept: [key: string, value: unknown, keep: boolean][] = [
    ['images', body.images, isFilledList(body.images)],
    ['image', body.image, !isFilledList(body.images) && !!body.image],
    ['size', body.size, !!body.size],
    ['duration', body.duration, !!body.duration],
    ['audioUrl', body.audioUrl, isText(body.audioUrl)],
    ['audioUrls', body.audioUrls, isFilledList(body.audioUrls)],
    ['videoUrl', body.videoUrl, isText(body.videoUrl)],
    ['width', body.width, !!body.width],
    ['height', body.height, !!body.height],
    ['seed', body.seed, isPresent(body.seed)],
    ['ltxDirector', body.ltxDirector, isPlainObject(body.ltxDirector)],
    ['quorvelStudio', body.quorvelStudio, isPlainObject(body.quorvelStudio)],
    ['nodeInfoList', body.nodeInfoList, isFilledList(body.nodeInfoList)],
    ['instanceType', body.instanceType, isText(body.instanceType)],
    ['usePersonalQueue', body.usePersonalQueue, typeof body.usePersonalQueue === 'boolean'],
    ['metadata', metadata, Object.keys(metadata).length > 0],
  ];
  const said = kept.flatMap(([key, value, keep]) => (keep ? [[key, value]] : []));
  // The prompt is sent even when absent, as an empty text.
  return { model, prompt: body.prompt ?? '', ...Object.fromEntries(said) };
}

function metadataOf(body: Body): Body {
  // Copied, so that the additions below do not change the caller's object.
  const metadata = isPlainObject(body.metadata) ? { ...body.metadata } : {};
  if (body.negativePrompt) metadata.negative_prompt = body.negativePrompt;
  // The metadata's own resolution wins over the body's, while ratio and negative prompt are the
  // other way round. With 720p and 1:1 in the metadata and 480p and 16:9 in the body, 720p and
  // 16:9 go out.
  if (body.resolution && !metadata.resolution) metadata.resolution = body.resolution;
  if (body.ratio) metadata.ratio = body.ratio;
  return metadata;
}
