/*
 * Measures how soon the tabs of the memory page show rows from a large database, and how long the
 * main process leaves a small request waiting while clean-ups run. `bench` creates a project in a
 * first studio, quits it, lets `fill` write straight into the database file, and starts a second
 * studio on the same home folder. Reading times are taken before the clean-ups, which remove rows.
 * `timeUntil` and `longestPause` do their timing inside the page, and `bench` turns their numbers
 * into figures.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { AppBridge } from '../bridge';
import { openMemoryDatabase } from '../main/memory';
import { AGENT_TABLES, createAgentStorage } from '../platform/agents';
import type { TestWindow } from '../platform/desktop/testing';
import { startDoubles } from './doubles';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import type { Figure } from './figures';

/** That of the page. */
declare const appBridge: AppBridge;

const MESSAGES = 100_000;
const THREADS = 2000;
const LOGS = 50_000;
const SNAPSHOTS = 2000;
const TASKS = 5000;

/** The memory page of a studio that was used for a year, and what its clean-ups cost everybody else. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const start = () => startStudio(doubles);
  let studio = await start();
  try {
    const [project = ''] = await addProjects(await studio.window(), 'Harbour');
    // The studio is down while `fill` writes, and the next start opens the filled file.
    await studio.quit();
    const gone = fill(doubles.home, project);
    studio = await start();
    const window = await studio.window();
    await window.waitFor('.project-card');
    // What every window does after its first view.
    await new Promise((resolve) => setTimeout(resolve, 3000));

    // For each tab, the text on its button and an element that proves its first rows are there.
    const first = {
      媒体任务: '.media-task',
      数据存储: '.storage-legend [role="listitem"]',
      数据库信息: '.session-thread',
      定时任务: '.settings-section h2',
    };
    await window.click('[aria-label="记忆"]');
    await window.click('.centred-page__entry ::-p-text(人设管理)');
    const times = new Map<string, number[]>(Object.keys(first).map((tab) => [tab, []]));
    const show = async (tab: keyof typeof first) =>
      times.get(tab)!.push(await timeUntil(window, tab, first[tab]));
    // The scan itself takes as long as the disk needs; what it brings stays with the window.
    await window.click('.centred-page__entry ::-p-text(数据存储)');
    await window.waitFor(first.数据存储);
    // Five rounds through the four tabs; the figure reports the slowest of the five for each tab,
    // not an average.
    for (let round = 0; round < 5; round++) {
      await show('媒体任务');
      await show('定时任务');
      await show('数据存储');
      await show('数据库信息');
    }
    const talk = await timeUntil(window, '导演', '.memory-message');
    await window.click('[role="tab"] ::-p-text(AI 诊断日志)');
    const logs = await timeUntil(window, '展开记录列表', '.logs-table tbody tr');

    // The same loop with a timer in place of a clean-up gives the ordinary waiting time, which the
    // figure names for comparison.
    const idle = await longestPause(window, 'nothing');
    // The awaits run in the order written, so no two clean-ups overlap, and each works on what the
    // one before has left.
    const pauses = {
      'one project': await longestPause(window, 'project', gone),
      orphans: await longestPause(window, 'orphans'),
      snapshots: await longestPause(window, 'snapshots'),
      logs: await longestPause(window, 'logs'),
    };
    const ms = (time: number) => `${Math.round(time)} ms`;
    return [
      {
        name: `First rows of a tab, at most, with ${MESSAGES.toLocaleString('en')} messages, ${LOGS.toLocaleString('en')} logs, ${TASKS.toLocaleString('en')} tasks`,
        value: [...times].map(([tab, all]) => `${tab} ${ms(Math.max(...all))}`).join(', '),
        aim: 'under 300 ms',
      },
      { name: 'A talk, and the first page of logs', value: `${ms(talk)}, ${ms(logs)}`, aim: 'under 300 ms' },
      {
        name: `Longest time in which the main process answers nobody, while a clean-up runs (else ${ms(idle)})`,
        value: Object.entries(pauses)
          .map(([what, pause]) => `${what} ${ms(pause)}`)
          .join(', '),
        aim: 'under 50 ms',
      },
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
}

/** Answers the id of a project that is gone, with half of everything; a quarter is of another one. */
function fill(home: string, project: string): string {
  const database = openMemoryDatabase(join(home, '.tessaloom/memory.db'));
  const storage = createAgentStorage({ db: database, id: 'filled' });
  const { threads, messages, spans, snapshots } = AGENT_TABLES;
  // Counts from 0 to `count - 1`: for 2000 the last step is taken at 1998 and yields 1999, which
  // makes 2000 rows.
  const series = (count: number) =>
    `WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ${count - 1})`;
  const text = JSON.stringify({ parts: [{ type: 'text', text: '灯塔下，海浪拍打礁石。'.repeat(20) }] });
  // Neither id was ever created as a project, so rows under them belong to nothing the studio
  // knows.
  const [gone, lost] = [randomUUID(), randomUUID()];
  const owners = [project, lost, gone];
  const run = (sql: string, args: string[]) => void database.execute({ sql, args });
  // Remainder 0 goes to the living project, 1 to `lost`, 2 and 3 to `gone`. Each use of this text
  // in a statement takes three arguments, in the order of `owners`.
  const owner = 'CASE i % 4 WHEN 0 THEN ? WHEN 1 THEN ? ELSE ? END';
  // Spreads rows over the last 499 hours, nearly 21 days, so about 95 in 100 are older than the
  // single day that the clean-up of logs keeps.
  const at = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (i % 500) || ' hours')";
  // The owner appears in both the id and `resourceId`, hence the owners are passed twice.
  run(
    `INSERT INTO ${threads} (id, resourceId, title, createdAt, updatedAt) ${series(THREADS)}
     SELECT ${owner} || '/topic-' || i, ${owner}, '', ${at}, ${at} FROM n`,
    [...owners, ...owners],
  );
  // The owner follows from `i % 4` and the topic from `i % 2000`. They agree only because 2000 is
  // a multiple of 4: message 2001 belongs to `lost` and to topic 1, whose thread also belongs to
  // `lost`. Each thread gets 50 messages.
  run(
    `INSERT INTO ${messages} (id, thread_id, role, content, createdAt) ${series(MESSAGES)}
     SELECT 'm' || i, ${owner} || '/topic-' || (i % ${THREADS}), 'assistant', ?, ${at} FROM n`,
    [...owners, text],
  );
  // The placeholders for input and output stand before those of the owner, so the texts come first
  // in the arguments.
  run(
    `INSERT INTO ${spans} (spanId, spanType, createdAt, startedAt, endedAt, input, output, resourceId) ${series(LOGS)}
     SELECT 's' || i, 'tool_call', ${at}, ${at}, ${at}, ?, ?, ${owner} FROM n`,
    [text.repeat(3), text, ...owners],
  );
  // Dated 2020 for the clean-up by age, and owned by the living project rather than by `gone` or
  // `lost`.
  run(
    `INSERT INTO ${snapshots} (workflow_name, run_id, resourceId, snapshot, createdAt, updatedAt) ${series(SNAPSHOTS)}
     SELECT 'film', i, ?, ?, '2020-01-01', '2020-01-01' FROM n`,
    [project, text.repeat(80)],
  );
  // Here the project is named inside the JSON of `args`, and the times are plain numbers, not text
  // dates.
  run(
    `INSERT INTO background_tasks (id, type, status, args, result, created_at, updated_at) ${series(TASKS)}
     SELECT 't' || i, 'generate-text', 'completed', ?, '{"text":"..."}', i, i FROM n`,
    [JSON.stringify({ projectId: project, label: 'Harbour' })],
  );
  storage.close();
  database.close();
  return gone;
}

/** From a press on the text until an element is on the screen, in milliseconds. */
function timeUntil(window: TestWindow, text: string, selector: string): Promise<number> {
  // The function is sent to the page as text, so it can use nothing from this module except the
  // arguments handed over.
  return window.evaluate(
    async ([text, selector]) => {
      const places = 'button, [role="tab"]';
      // Takes the first button or tab in document order that contains the text, so a label may
      // carry more than the text given.
      const target = [...document.querySelectorAll<HTMLElement>(places)].find(({ textContent }) =>
        textContent?.includes(text),
      );
      if (!target) throw new Error(`Nothing says ${text}`);
      const begun = performance.now();
      // The tabs of the kit listen to this one.
      target.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, button: 0 }));
      target.click();
      // Waits for at least one frame before looking, so an element that is already there still
      // costs a frame.
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(selector));
      return performance.now() - begun;
    },
    [text, selector] as const,
  );
}

/** Asks the main process for next to nothing, over and over, while it clears away. */
function longestPause(
  window: TestWindow,
  what: 'nothing' | 'project' | 'orphans' | 'snapshots' | 'logs',
  projectId = '',
): Promise<number> {
  return window.evaluate(
    async ([what, projectId]) => {
      const { memory, chat } = appBridge;
      let isDone = false;
      // `projectId` matters to the first case alone. With `nothing`, the timer hands over a
      // successful answer after three seconds, so the code below treats it like a clean-up.
      const cleanup =
        what === 'project'
          ? memory.deleteProject({ projectId })
          : what === 'orphans'
            ? memory.cleanupOrphanData()
            : what === 'snapshots'
              ? memory.cleanupWorkflowSnapshots({ scope: 'olderThan' })
              : what === 'logs'
                ? memory.cleanupSpans({ mode: 'beforeDays', daysAgo: 1 })
                : new Promise<{ success: true }>((resolve) => setTimeout(resolve, 3000, { success: true }));
      void cleanup.then(() => {
        isDone = true;
      });
      let longest = 0;
      // One request is out at a time. If the main process is blocked for 200 ms, the request
      // waiting then takes at least that long and becomes the longest.
      while (!isDone) {
        const asked = performance.now();
        await chat.getProjectRunStates();
        longest = Math.max(longest, performance.now() - asked);
      }
      // A clean-up that reports failure ends the benchmark with its error, instead of passing as a
      // short pause.
      const answer = await cleanup;
      if (!answer.success) throw new Error(answer.error);
      return longest;
    },
    [what, projectId] as const,
  );
}
