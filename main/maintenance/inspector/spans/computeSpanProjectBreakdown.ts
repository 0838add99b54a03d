/*
 * Adds up spans by project in two steps: SQL groups them by resource and thread, then the code
 * folds those groups into projects, because the project is read out of the two ids. Groups that
 * name no project go into one unassigned sum. The projects then get their topics from their
 * folders and are sorted.
 */
import { join } from 'node:path';
import type { SpanProjectBreakdown } from '../../../../bridge';
import { AGENT_TABLES } from '../../../../platform/agents';
import type { Database } from '../../../../platform/database';
import { readProjectTopicFromDir } from '../../../compositions';
import { listSeenFolders } from '../../../projects';
import { countSpans, SPAN_SIZE_SCAN_LIMIT, SPAN_TEXT_SIZE } from './measureSpanText';
import { type SpanPlace, spanProjectId } from './spanProjects';

/** Which projects the spans come from: by size, or by number when there are too many to measure. */
export async function computeSpanProjectBreakdown(
  database: Database,
  projectsDir: string,
): Promise<SpanProjectBreakdown> {
  // Above the limit every size is the constant 0, so the first sort key below ties and the number
  // of spans decides.
  const size = countSpans(database) > SPAN_SIZE_SCAN_LIMIT ? '0' : SPAN_TEXT_SIZE;
  const { rows } = database.execute<SpanPlace & { count: number; sizeBytes: number }>(
    `SELECT resourceId, threadId, COUNT(*) AS count, ${size} AS sizeBytes
     FROM ${AGENT_TABLES.spans} GROUP BY resourceId, threadId`,
  );
  const byProject = new Map<string, { count: number; sizeBytes: number }>();
  const unassigned = { count: 0, sizeBytes: 0 };
  for (const { count, sizeBytes, ...place } of rows) {
    const projectId = spanProjectId(place);
    // The sum is changed in place: groups of 3 and 2 spans of one project make a count of 5.
    // `unassigned` is never put into the map, so it gets no topic and no place in the list.
    const sum = projectId ? (byProject.get(projectId) ?? { count: 0, sizeBytes: 0 }) : unassigned;
    sum.count += count;
    sum.sizeBytes += sizeBytes;
    if (projectId) byProject.set(projectId, sum);
  }
  const seen = listSeenFolders(database);
  const projects = await Promise.all(
    [...byProject].map(async ([projectId, figures]) => {
      const topic = await readProjectTopicFromDir(
        join(seen.get(projectId) ?? projectsDir, projectId),
        projectId,
      );
      return { projectId, topic, ...figures };
    }),
  );
  projects.sort(
    (one, other) =>
      other.sizeBytes - one.sizeBytes ||
      other.count - one.count ||
      one.topic.localeCompare(other.topic, 'zh'),
  );
  return {
    scannedAt: new Date().toISOString(),
    projects,
    unassignedCount: unassigned.count,
    unassignedBytes: unassigned.sizeBytes,
  };
}
