import { readToolRoute } from '../../common/toolWindows';

/** The path that a window was opened with, without its query. */
export function getHashRoutePath(hash: string = location.hash): string {
  return hash.startsWith('#/') ? (hash.slice(1).split('?')[0] as string) : '/';
}

export function isStandaloneWindowPath(path: string): boolean {
  return readToolRoute(path) !== undefined;
}
