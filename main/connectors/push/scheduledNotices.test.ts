import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { DEFAULT_SUMMARY_CONFIG } from '../../../common/schedule';
import { openDatabase } from '../../../platform/database';
import { ipc, type Requester } from '../../../platform/desktop';
import { prepareSchedule, registerScheduledTaskHandlers } from '../../schedule';
import { taskQueueService } from '../../tasks';
import type { ConnectorPushDispatcher } from './ConnectorPushDispatcher';
import { registerConnectorPushHooks } from './registerConnectorPushHooks';

test('a scheduled run is told with its name; of failures in a row the first one, and why', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const database = openDatabase(join(mkdtempSync(join(tmpdir(), 'notices-')), 'memory.db'));
  // One outcome per run, an empty one being success. Seven runs give four notices: the first
  // success, the first failure, the second success and the last failure. The second failure is
  // silent, and so is the one after the cancelled run.
  const ends = ['', 'No key', 'No key', 'cancelled', 'No key', '', 'No key'];
  const startClocks = prepareSchedule(database, [
    {
      type: 'inspiration-summary',
      async run({ runId }) {
        const end = ends.shift();
        // The run cancels itself through the same channel as a user would, then returns normally.
        if (end === 'cancelled') await ask('cancelRun', { runId });
        else if (end) throw new Error(end);
        return { entryCount: 0 };
      },
    },
  ]);
  const stopQueue = await taskQueueService.init(database);
  const stopClocks = startClocks();
  registerScheduledTaskHandlers();
  const told: string[] = [];
  const push = {
    dispatch: async (_, { eventLabel, body }) => void told.push(`${eventLabel} ${body}`),
  } as Pick<ConnectorPushDispatcher, 'dispatch'> as ConnectorPushDispatcher;
  const removeHook = registerConnectorPushHooks(push);

  const task = { type: 'inspiration-summary', name: '早报', cron: '0 8 * * *', prompt: '' };
  const { data } = await ask('create', { ...task, config: DEFAULT_SUMMARY_CONFIG });
  while (ends.length > 0) {
    const left = ends.length;
    // Asked again until the schedule accepts the run.
    await vi.waitFor(async () => expect(await ask('runNow', data)).toMatchObject({ success: true }));
    // The list gets shorter once the job has begun, so each round uses up one outcome before the
    // next.
    await vi.waitFor(() => expect(ends.length).toBeLessThan(left));
  }
  const [done, failed] = ['定时任务完成 早报', '定时任务失败 早报：No key'];
  // The last notice can come after the list is empty, hence the wait.
  await vi.waitFor(() => expect(told).toEqual([done, failed, done, failed]));
  removeHook();
  stopClocks();
  // The queue is stopped before its database is closed.
  await stopQueue();
  database.close();
});

const ask = (name: string, payload: unknown) =>
  ipc.invoke({} as Requester, `scheduledTasks:${name}`, payload) as Promise<{ data: { taskId: string } }>;
