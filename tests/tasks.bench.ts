/*
 * Finds the longest time a window waits for a small request while pictures are generated on top of
 * a long history of finished tasks. The history is recorded through the task queue itself, into
 * the database under the home folder. Queue and database are closed before the studio starts on
 * that home. The first picture is measured apart from the eight after it, so the order of the two
 * calls matters.
 */
import { join } from 'node:path';
import type { AppBridge } from '../bridge';
import { openMemoryDatabase } from '../main/memory';
import { TaskQueueService } from '../main/tasks';
import type { TestWindow } from '../platform/desktop/testing';
import { startDoubles } from './doubles';
import { startStudio } from './e2e/startStudio';
import type { Figure } from './figures';

/** That of the page. */
declare const appBridge: AppBridge;

const FINISHED = 10_000;
const PICTURES = 8;

/** How long a window waits for an answer while pictures are made and thousands of tasks lie behind. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const database = openMemoryDatabase(join(doubles.home, '.tessaloom/memory.db'));
  const queue = new TaskQueueService();
  const stop = await queue.init(database);
  const prompt = 'A quiet harbour at dawn, seen from the lighthouse. '.repeat(8);
  for (let task = 0; task < FINISHED; task++) {
    const args = { projectId: 'bench', nodeId: `node-${task}`, prompt, model: 'image-1' };
    queue.recordCompletedTask('generate-image', args, { paths: [`asset://bench/images/${task}.png`] });
  }
  await stop();
  database.close();

  const studio = await startStudio(doubles);
  const window = await studio.window();
  const first = await longestAnswer(window, 1);
  const later = await longestAnswer(window, PICTURES);
  await studio.quit();
  await doubles.stop();
  const figure = (name: string, time: number, aim: string): Figure => ({
    name: `${FINISHED} finished tasks: longest wait, ${name}`,
    value: `${Math.round(time)} ms`,
    aim,
  });
  return [figure('first change', first, 'under 500 ms'), figure('later ones', later, 'under 50 ms')];
}

function longestAnswer(window: TestWindow, pictures: number): Promise<number> {
  return window.evaluate(async (count) => {
    const wish = { projectId: 'bench', prompt: 'a door', size: '64x64', model: 'image-1' };
    let longest = 0;
    for (let picture = 0; picture < count; picture++) {
      await appBridge.image.generate(wish);
      // For half a second after each picture call returns, session requests follow one another
      // without a pause, and the longest counts: answers of 3, 41 and 5 ms give 41. The time of
      // the picture call itself is not in the figure.
      const end = performance.now() + 500;
      while (performance.now() < end) {
        const start = performance.now();
        await appBridge.account.supabaseGetSession();
        longest = Math.max(longest, performance.now() - start);
      }
    }
    return longest;
  }, pictures);
}
