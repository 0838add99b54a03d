/*
 * Splits the size of the database file into categories by counting rows and adding up the bytes of
 * their texts. Counting comes first, because it is quick and decides whether the texts are read at
 * all. Where messages or spans are too many, their size is given as 0 and their bytes end up in
 * the remainder.
 */
import type { MemoryDbCategory, WorkflowSnapshotStats } from '../../../bridge';
import { AGENT_TABLES } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import { sumOf } from '../../../platform/files';
import { SPAN_SIZE_SCAN_LIMIT } from '../inspector/spans/measureSpanText';
import { type MeasuredRows, measureRows } from './measureRows';
import { computeWorkflowSnapshotStats } from './workflowSnapshots';

const { threads, messages, observations, snapshots } = AGENT_TABLES;
/** The texts of more messages, or the states of more runs, take too long to read. */
const MESSAGE_SIZE_SCAN_LIMIT = 100_000;
const SNAPSHOT_SIZE_HINT_THRESHOLD = 500;

/** What the database is full of. Sizes are the bytes of texts; the rest of the file is "metadataOverhead". */
export function measureMemoryDb(
  database: Database,
  fileBytes: number,
): { categories: MemoryDbCategory[]; workflowSnapshots: WorkflowSnapshotStats } {
  const chatMessages = measureChatMessageText(database);
  const notes = measureRows(database, observations, ['activeObservations', 'bufferedReflection']);
  const tasks = measureRows(database, 'background_tasks', ['args', 'result']);
  // A table exactly at the limit is still read. Above it, the empty list of columns makes
  // `measureRows` count only.
  const areFewSpans = measureRows(database, AGENT_TABLES.spans).count <= SPAN_SIZE_SCAN_LIMIT;
  const spans = measureRows(database, AGENT_TABLES.spans, areFewSpans ? ['input', 'output'] : []);
  // Snapshots are left out of this sum, as their size is found below, partly with its help.
  const otherTrackedBytes = sumOf([chatMessages, notes, tasks, spans].map(({ sizeBytes }) => sizeBytes));

  // With 500 snapshots there is no hint, with 501 there is.
  const isLarge = measureRows(database, snapshots).count > SNAPSHOT_SIZE_HINT_THRESHOLD;
  const hint = isLarge ? { memoryDbFileBytes: fileBytes, otherTrackedBytes } : undefined;
  const workflowSnapshots = computeWorkflowSnapshotStats(database, hint);
  const { totalBytes, totalCount } = workflowSnapshots;
  // The remainder is what no other category claims: a file of 1000 bytes with 300 in texts and 500
  // in snapshots leaves 200. It stops at 0 when the texts come to more than the file size passed
  // in.
  const categories: MemoryDbCategory[] = [
    { id: 'workflowSnapshots', sizeBytes: totalBytes, count: totalCount },
    { id: 'chatMessages', ...chatMessages, linkTarget: 'threads' },
    { id: 'observationalMemory', ...notes },
    { id: 'backgroundTasks', ...tasks, linkTarget: 'mediaTasks' },
    { id: 'spans', ...spans, linkTarget: 'spans' },
    { id: 'threads', sizeBytes: 0, count: countMemoryThreads(database), linkTarget: 'threads' },
    { id: 'metadataOverhead', sizeBytes: Math.max(0, fileBytes - otherTrackedBytes - totalBytes) },
  ];
  return { categories, workflowSnapshots };
}

/** The messages that agents remember and those of the chats. */
function measureChatMessageText(database: Database): MeasuredRows {
  const count = measureRows(database, messages).count + measureRows(database, 'chat_messages').count;
  // Both tables count together: 60,000 remembered and 50,000 chat messages are too many, though
  // neither is alone.
  if (count > MESSAGE_SIZE_SCAN_LIMIT) return { count, sizeBytes: 0 };
  const remembered = measureRows(database, messages, ['content']);
  const chatted = measureRows(database, 'chat_messages', ['content', 'parts_json']);
  return { count, sizeBytes: remembered.sizeBytes + chatted.sizeBytes };
}

function countMemoryThreads(database: Database): number {
  // Several sessions of one thread count once. The brackets are needed because this stands after
  // FROM.
  const chats = "(SELECT DISTINCT thread_id FROM chat_sessions WHERE thread_id <> '')";
  return measureRows(database, threads).count + measureRows(database, chats).count;
}
