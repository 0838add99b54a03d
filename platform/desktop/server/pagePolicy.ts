import { createHash } from 'node:crypto';

interface PolicyOptions {
  /** "http://studio.localhost" */
  origin: string;
  /** Of the addresses of our own. */
  schemes: readonly string[];
  /** From where pictures, films and sounds may come: "https:" is the whole web. */
  mediaSources: readonly string[];
}

/**
 * What a page of the program may load. It runs the scripts that it names itself, and those beside them: a project's file
 * lies on the same origin and must not become one.
 */
export function pagePolicy(html: string, { origin, schemes, mediaSources }: PolicyOptions): string {
  const own = [origin, `${origin}:*`, 'data:', 'blob:', ...schemes.map((name) => `${name}:`)];
  const media = [...own, ...mediaSources];
  const folders = scriptFoldersOf(html, origin);
  const rules = {
    'default-src': ["'none'"],
    // The last is for the readers of PDF pages.
    'script-src': [...folders, ...inlineScriptsOf(html), "'wasm-unsafe-eval'"],
    'worker-src': [...folders, `${origin}/~shell/worker.js`, 'blob:'],
    // Editors write their own.
    'style-src': [origin, "'unsafe-inline'"],
    'font-src': own,
    'img-src': media,
    'media-src': media,
    'connect-src': [...own, origin.replace('http:', 'ws:')],
    // Whatever is shown in a frame has a policy of its own.
    'frame-src': [origin],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
    'frame-ancestors': ["'none'"],
  };
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${[...new Set(sources)].join(' ')}`)
    .join('; ');
}

function inlineScriptsOf(html: string): string[] {
  const scripts = html.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([\s\S]*?)<\/script>/gi);
  // The browser counts every line end as one sign.
  return [...scripts].map(([, text = '']) => {
    const hash = createHash('sha256').update(text.replace(/\r\n?/g, '\n'));
    return `'sha256-${hash.digest('base64')}'`;
  });
}

/** The folder of each script, since the page fetches further ones from there; one at the top stands alone. */
function scriptFoldersOf(html: string, origin: string): string[] {
  const addresses = html.matchAll(/<script[^>]*\ssrc="([^"]+)"/gi);
  return [...addresses].map(([, address = '']) => {
    const { href, pathname } = new URL(address, `${origin}/`);
    return pathname.lastIndexOf('/') > 0 ? href.slice(0, href.lastIndexOf('/') + 1) : href;
  });
}
