/*
 * Measures the project folders with a fixed number of workers that draw from one list, then sorts
 * the sizes and sums up the caches.
 */
import { join } from 'node:path';
import type { ProjectZeravurarusCacheStats, StorageBreakdown } from '../../../bridge';
import { getDirectorySize, listFolders } from '../../../platform/files';
import {
  measureProjectZeravurarusCache,
  readProjectTopicFromDir,
  summarizeZeravurarusCache,
} from '../../compositions';

/** Each measures its folders with processes of the system. */
const PROJECTS_AT_ONCE = 8;

/** Every project folder with all that lies in it, also of projects in the bin. */
export async function scanProjectFolders(
  projectsDir: string,
): Promise<Pick<StorageBreakdown, 'projectAssets' | 'zeravurarusCache'>> {
  const waiting = await listFolders(projectsDir);
  const projectAssets: StorageBreakdown['projectAssets'] = [];
  const caches: ProjectZeravurarusCacheStats[] = [];
  const measureNext = async () => {
    // Taking a name involves no wait, so no two workers get the same folder. With 20 folders,
    // eight start at once and twelve wait for a free worker.
    for (let projectId = waiting.pop(); projectId; projectId = waiting.pop()) {
      const folder = join(projectsDir, projectId);
      const [sizeBytes, cache, topic] = await Promise.all([
        getDirectorySize(folder),
        measureProjectZeravurarusCache(folder, projectId),
        readProjectTopicFromDir(folder, projectId),
      ]);
      projectAssets.push({ projectId, topic, sizeBytes });
      // A project without cache figures still counts among the assets.
      if (cache) caches.push(cache);
    }
  };
  await Promise.all(Array.from({ length: PROJECTS_AT_ONCE }, measureNext));
  // Workers finish in varying order, so the list is sorted here: largest first, equal sizes by
  // topic.
  projectAssets.sort(
    (one, other) => other.sizeBytes - one.sizeBytes || one.topic.localeCompare(other.topic, 'zh-CN'),
  );
  return { projectAssets, zeravurarusCache: summarizeZeravurarusCache(caches) };
}
