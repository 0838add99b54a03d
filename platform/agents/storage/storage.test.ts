/*
 * Checks that making a storage on a database with missing columns adds them, keeps the stored
 * snapshot, and lets both reads and writes use them.
 */
import { expect, test } from 'vitest';
import { openDatabase } from '../../database';
import { AGENT_TABLES } from '../names';
import { createAgentStorage } from './storage';

test('a database of an earlier version gains the columns that it lacks, and keeps its rows', () => {
  const db = openDatabase(':memory:');
  const key = { workflowName: 'film', runId: 'r', resourceId: 'p' };
  const snapshot = '{"status":"success","context":{}}';
  createAgentStorage({ db, id: 'old' }).saveSnapshot(key, snapshot);
  // The first storage made the full schema, so dropping two columns leaves tables as an earlier
  // version had them.
  db.script(`ALTER TABLE ${AGENT_TABLES.snapshots} DROP COLUMN state;
    ALTER TABLE ${AGENT_TABLES.observations} DROP COLUMN marks;`);
  const storage = createAgentStorage({ db, id: 'new' });
  expect(storage.loadSnapshot('film', 'r')?.snapshot).toEqual(JSON.parse(snapshot));
  expect(storage.loadState('film', 'r')).toBeUndefined();
  storage.saveSnapshot(key, snapshot, '{"step":2}');
  expect(storage.loadState('film', 'r')).toEqual({ step: 2 });
  // Thread `t` has no row yet, so the change starts from an empty one.
  storage.changeObservations(
    { threadId: 't', resourceId: 'p' },
    () => '{}',
    (row) => ({ ...row, marks: '[]' }),
  );
  expect(storage.observations('t')?.marks).toBe('[]');
  db.close();
});
