/*
 * Drives the real store against a test bridge that answers each channel with a fixed value or a
 * function. The cases cover how often the storage is scanned, what a refusal leaves behind, how a
 * talk in parts gives way to another, and what is known after a failed reading of the projects.
 */
import { beforeEach, expect, test } from 'vitest';
import { ipcOk, type StorageBreakdown, type WorkflowSnapshotCleanupResult } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { useMemoryStore } from './useMemoryStore';

/**
 * The first state holds the actions too, so putting it back with `true`, which replaces instead of
 * merging, leaves a complete store and no fields of the test before.
 */
const start = useMemoryStore.getState();
beforeEach(() => useMemoryStore.setState(start, true));
const store = () => useMemoryStore.getState();

/**
 * Has just the members these tests read, hence the cast.
 */
const breakdown = {
  zeravurarusCache: { projectCount: 2 },
  memoryDb: { categories: [{ id: 'spans', sizeBytes: 1000 }] },
} as unknown as StorageBreakdown;

test('the storage is scanned once, and anew on demand and after a clean-up', async () => {
  const bridge = installTestBridge({
    'memory:getStorageBreakdown': ipcOk(breakdown),
    'memory:cleanupWorkflowSnapshots': ipcOk({} as WorkflowSnapshotCleanupResult),
    'memory:getSpanStats': ipcOk({ count: 3, sizeBytes: 0, byType: {} }),
  });
  const scans = () => bridge.asked.filter(([channel]) => channel === 'memory:getStorageBreakdown').length;
  // The second call comes while the first is under way and must not scan.
  await Promise.all([store().loadStorageBreakdown(), store().loadStorageBreakdown()]);
  await store().loadZeravurarusCacheStats();
  expect(scans()).toBe(1);
  expect(store()).toMatchObject({
    zeravurarusCacheStats: { projectCount: 2 },
    zeravurarusCacheLoading: false,
  });
  await store().loadStorageBreakdown({ force: true });
  await expect(store().cleanupWorkflowSnapshots({ scope: 'all' })).resolves.toBe(true);
  // One shared scan, one forced, and one made by the clean-up.
  expect(scans()).toBe(3);
  // Those of a very large table are measured by the scan alone.
  await store().loadSpanStats();
  // The span stats themselves say 0 bytes; the 1000 come from the `spans` category of the
  // breakdown.
  expect(store().spanStats).toMatchObject({ count: 3, sizeBytes: 1000 });
});

test('a refused clean-up says why until the next try, and leaves the figures', async () => {
  const refused = { success: false, error: 'disk full' } as const;
  installTestBridge({
    'memory:getStorageBreakdown': ipcOk(breakdown),
    'memory:cleanupWorkflowSnapshots': refused,
    'memory:deleteProject': refused,
    'memory:cleanupSpans': refused,
  });
  await store().loadStorageBreakdown();
  await expect(store().cleanupWorkflowSnapshots({ scope: 'all' })).resolves.toBe(false);
  expect(store()).toMatchObject({
    workflowSnapshotCleanupError: 'disk full',
    workflowSnapshotCleanupLoading: false,
    storageBreakdownError: null,
    storageBreakdown: breakdown,
  });
  // Not awaited yet, so that the next line sees the state right after the press, with the old
  // reason gone.
  const next = store().cleanupWorkflowSnapshots({ scope: 'all' });
  expect(store().workflowSnapshotCleanupError).toBeNull();
  await next;
  await expect(store().deleteProject('p')).resolves.toBe('disk full');
  await expect(store().cleanupSpans({ mode: 'beforeDays', daysAgo: 7 })).resolves.toBeUndefined();
  expect(store().spanCleanupError).toBe('disk full');
});

test('a long talk comes part by part, until another one is opened', async () => {
  const talk = (threadId: string) =>
    ['1', '2', '3'].map((id) => ({ id, threadId, role: 'user', content: id, createdAt: '' }));
  // Gives at most two messages at a time, so the talk of three needs a second part.
  installTestBridge({
    'memory:getMessages': ({ threadId, offset = 0 }) => ipcOk(talk(threadId).slice(offset, offset + 2)),
  });
  // Left running on purpose: the second talk is opened before the first has its answer, and no
  // part of the first may end up in the store.
  const first = store().loadMessages('long');
  await store().loadMessages('other');
  await first;
  expect(store().messages).toEqual(talk('other'));
});

test('nothing is known of projects whose folder cannot be read', async () => {
  installTestBridge({ 'memory:listProjectIds': ipcOk(['a']) });
  await store().loadAll();
  expect(store()).toMatchObject({ projectIds: ['a'], areProjectIdsKnown: true });
  installTestBridge({ 'memory:listProjectIds': { success: false, error: 'away' } });
  await store().loadAll();
  expect(store()).toMatchObject({ error: 'away', areProjectIdsKnown: false });
});
