import { existsSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { extname, join, resolve } from 'node:path';
import type { JianyingApp, JianyingCacheRoot } from '../../../common/sounds';
import { homeFolder, isPathInside } from '../../../platform/files';

/** Where the folders of the editing programs are looked for, in place of this machine's. */
export interface JianyingPathEnv {
  homeDir?: string;
  localAppData?: string;
}

const AUDIO_EXTENSIONS = ['.mp3', '.m4a', '.wav', '.aac', '.ogg', '.flac'];
const PROGRAMS: readonly [app: JianyingApp, folder: string][] = [
  ['jianying', 'JianyingPro'],
  ['capcut', 'CapCut'],
];

export function isJianyingAudioFile(name: string): boolean {
  return AUDIO_EXTENSIONS.includes(extname(name).toLowerCase());
}

/** The folders that exist on this machine. */
export function detectJianyingCacheRoots({
  homeDir = homeFolder(),
  localAppData = process.env.LOCALAPPDATA,
}: JianyingPathEnv = {}): JianyingCacheRoot[] {
  const places = [join(homeDir, 'Movies'), ...(localAppData ? [localAppData] : [])];
  const candidates = places.flatMap((place) =>
    PROGRAMS.map(([app, folder]) => ({
      app,
      musicDir: resolve(place, folder, 'User Data', 'Cache', 'music'),
    })),
  );
  return candidates.filter(
    ({ musicDir }, index) =>
      existsSync(musicDir) && candidates.findIndex((other) => other.musicDir === musicDir) === index,
  );
}

/** The one way to a cached file: its real path, which must lie in the cache of an editing program, links followed. */
export async function resolveJianyingCachePath(path: string, env?: JianyingPathEnv): Promise<string> {
  const real = await realpath(path).catch(() => {
    throw new Error(`Jianying cache path not found: ${path}`);
  });
  const roots = detectJianyingCacheRoots(env);
  if (roots.length === 0) throw new Error('No Jianying/CapCut cache roots detected');
  for (const { musicDir } of roots) {
    if (isPathInside(await realpath(musicDir).catch(() => musicDir), real)) return real;
  }
  throw new Error(`Path is outside Jianying/CapCut cache: ${real}`);
}
