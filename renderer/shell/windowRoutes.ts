import { isToolRoute, type ToolRoute } from '../../common/toolWindows';

/** The path that a window was opened with, without its query. */
export function getHashRoutePath(hash: string = location.hash): string {
  return hash.startsWith('#/') ? (hash.slice(1).split('?')[0] as string) : '/';
}

/** An older address of one platform's collector. */
const MOVED: Record<string, string> = { 'xhs-downloader': 'social-collect?platform=xhs' };

/** The tool that an address leads to, and what it carries; nothing for the main window. */
export function readToolAddress(
  hash: string = location.hash,
): { route: ToolRoute; query: URLSearchParams } | undefined {
  const place = getHashRoutePath(hash).split('/')[1] ?? '';
  const [route = '', query] = (MOVED[place] ?? `${place}?${hash.split('?')[1] ?? ''}`).split('?');
  return isToolRoute(route) ? { route, query: new URLSearchParams(query) } : undefined;
}

export function isStandaloneWindowPath(path: string): boolean {
  return readToolAddress(`#${path}`) !== undefined;
}
