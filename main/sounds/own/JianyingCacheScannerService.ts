/*
 * Finds audio files in the cache folders of editing programs and marks those the user's library
 * already holds. A scan lists the folders, sorts what it finds by age, then hashes file by file
 * and asks the library for each hash. Hashes stay in memory between scans, so an unchanged file is
 * not read again.
 */
import { createHash } from 'node:crypto';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { JianyingCacheFile, JianyingCacheRoot } from '../../../common/sounds';
import { buildJianyingCacheUrl } from '../schemes/sfxAudioUrls';
import { hashFile } from './hashFile';
import { detectJianyingCacheRoots, isJianyingAudioFile } from './jianyingCachePaths';
import type { UserSfxCatalogService } from './UserSfxCatalogService';

const SCAN_LIMIT = 500;

type FoundFile = Omit<JianyingCacheFile, 'alreadyImported' | 'existingEntryId'>;

/** Lists the sounds that editing programs keep on this machine, for the import into the user's library. */
export class JianyingCacheScannerService {
  /** The hashes of earlier scans, by path; valid as long as size and time stay. */
  private readonly hashes = new Map<string, { stamp: string; hash: string }>();

  constructor(private readonly library: UserSfxCatalogService) {}

  /** The newest 500. What cannot be read, or is gone meanwhile, is left out. */
  async scan(): Promise<{ files: JianyingCacheFile[]; roots: JianyingCacheRoot[] }> {
    const roots = detectJianyingCacheRoots();
    const found = (await Promise.all(roots.map(listSounds))).flat();
    // Sorted before hashing, so that the limit keeps the newest files and older ones beyond it are
    // never read.
    found.sort((first, second) => second.modifiedAt - first.modifiedAt);
    const files: JianyingCacheFile[] = [];
    for (const file of found) {
      // Counts listed files, not tried ones: an unreadable file does not use up a place.
      if (files.length === SCAN_LIMIT) break;
      const hash = await this.hashOf(file).catch(() => undefined);
      if (!hash) continue;
      const existing = this.library.getBySourceHash(hash);
      files.push({
        ...file,
        alreadyImported: existing !== undefined,
        ...(existing && { existingEntryId: existing.id }),
      });
    }
    return { files, roots };
  }

  private async hashOf({ absolutePath, sizeBytes, modifiedAt }: FoundFile): Promise<string> {
    // A file of 4096 bytes changed at 1000 has the stamp "4096 1000"; a new size or time leads to
    // a new hash, which replaces the old one.
    const stamp = `${sizeBytes} ${modifiedAt}`;
    const known = this.hashes.get(absolutePath);
    if (known?.stamp === stamp) return known.hash;
    const hash = await hashFile(absolutePath);
    this.hashes.set(absolutePath, { stamp, hash });
    return hash;
  }
}

async function listSounds({ app, musicDir }: JianyingCacheRoot): Promise<FoundFile[]> {
  // A folder that cannot be read counts as empty, so the other folders are still listed.
  const names = await readdir(musicDir).catch(() => []);
  const files = names.filter(isJianyingAudioFile).map(async (fileName): Promise<FoundFile[]> => {
    const absolutePath = join(musicDir, fileName);
    const status = await stat(absolutePath).catch(() => undefined);
    if (!status?.isFile()) return [];
    // The id comes from the path alone, so it stays the same from scan to scan even when the
    // content changes.
    return [
      {
        id: createHash('sha256').update(absolutePath).digest('hex').slice(0, 16),
        fileName,
        absolutePath,
        sourceApp: app,
        sizeBytes: status.size,
        modifiedAt: status.mtimeMs,
        previewUrl: buildJianyingCacheUrl(absolutePath),
      },
    ];
  });
  return (await Promise.all(files)).flat();
}
