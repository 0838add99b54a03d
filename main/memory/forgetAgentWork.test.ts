/*
 * Deletes one project's agent data from an in-memory database and checks that its own id and its
 * suffixed ids go, while ids that merely resemble it stay.
 */
import { expect, test } from 'vitest';
import { createAgentStorage } from '../../platform/agents';
import { forgetAgentWork } from './forgetAgentWork';
import { openMemoryDatabase } from './memoryDatabase';

test('a deleted project leaves nothing of its agents behind, and takes nothing of others', () => {
  const database = openMemoryDatabase(':memory:');
  const storage = createAgentStorage({ db: database, id: 'memory' });
  // Unescaped, the pattern p_1_% would also match pX1_canvas and p_12, since an underscore in LIKE
  // stands for one character of whatever kind.
  for (const resourceId of ['p_1', 'p_1_canvas', 'p_1-notes', 'pX1_canvas', 'p_12']) {
    storage.addMessage({ threadId: `${resourceId}/topic`, resourceId, role: 'user', content: 'hello' });
    storage.saveSnapshot({ workflowName: 'film', runId: resourceId, resourceId }, '{}');
  }

  forgetAgentWork(database, 'p_1');

  const left = (sql: string) => database.execute<{ id: string }>(sql).rows.map(({ id }) => id);
  expect(left('SELECT resourceId AS id FROM agent_threads ORDER BY id')).toEqual(['pX1_canvas', 'p_12']);
  expect(left('SELECT thread_id AS id FROM agent_messages ORDER BY id')).toHaveLength(2);
  expect(left('SELECT run_id AS id FROM agent_snapshots ORDER BY id')).toEqual(['pX1_canvas', 'p_12']);
});
