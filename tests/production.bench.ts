/*
 * Times a film from one sentence to the rendered file, with doubles in place of the services. The
 * steps run through the page's bridge, and the clock is read between them: planning, generating,
 * rendering, each building on what the one before left in the project. The doubles record when
 * their requests began and ended; from that comes the time spent waiting for them, which is taken
 * off the first figure.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { AppBridge } from '../bridge';
import { WHOLE_WORKFLOW } from '../common/workflow';
import type { TestWindow } from '../platform/desktop/testing';
import { type Doubles, startDoubles } from './doubles';
import { playProductions } from './doubles/production';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import type { Figure } from './figures';

/** That of the page. */
declare const appBridge: AppBridge;

/** A whole film, from its sentence: what the studio itself takes beyond the answers of the services. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  playProductions(doubles, { isHurried: true });
  const studio = await startStudio(doubles);
  try {
    const window = await studio.window();
    const [projectId = ''] = await addProjects(window, '灯塔');
    await window.click('.project-card ::-p-text(灯塔)');
    // The clock starts only when the project's page accepts text, so opening it is not counted.
    await window.waitFor('.composer__text:enabled');
    const begin = Date.now();
    await plan(window, projectId);
    const planned = Date.now();
    await generate(window, projectId);
    const cut = Date.now();
    await render(window, projectId, doubles.home);
    const seconds = (from: number, to: number) => ((to - from) / 1000).toFixed(1);
    // Ends at the cut, because the render has a figure of its own. If 30 s pass until the cut and
    // services were at work for 22 of them, the first figure reads "8.0 s of 30.0 s".
    const waited = waitedFor(doubles, begin, cut);
    return [
      {
        name: 'From a sentence to the first cut, without the services',
        value: `${((cut - begin - waited) / 1000).toFixed(1)} s of ${seconds(begin, cut)} s`,
        aim: 'under 10 s',
      },
      {
        name: 'Its plan, and its 17 media with the cut, with the services',
        value: `${seconds(begin, planned)} s, ${seconds(planned, cut)} s`,
        aim: 'none',
      },
      { name: 'The render of its 6.5 s', value: `${seconds(cut, Date.now())} s`, aim: 'none' },
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
}

/** With a user who approves at once. */
async function plan(window: TestWindow, projectId: string): Promise<void> {
  // The function runs in the page and sees nothing of this module, so the project's id goes in as
  // an argument.
  await window.evaluate(async (id) => {
    const { chat } = appBridge;
    chat.onStageApprovalRequest(({ streamId, runId, stageId }) => {
      const approval = { projectId: id, streamId, runId, stageId, action: 'approve' } as const;
      void chat.respondToStageApproval(approval);
    });
    chat.onSupervisorSuspendRequest(({ streamId, runId }) => {
      void chat.respondToSupervisorSuspend({ streamId, runId, resumeData: { userInput: '可以' } });
    });
    const ids = { streamId: 's', userMessageId: 'u', assistantMessageId: 'a' };
    const message = '拍一支 5 秒的短片：海边的灯塔';
    // Listening begins before the run is enqueued, so its end cannot be missed.
    const ended = new Promise<void>((done) => {
      chat.onProjectRunStateChanged(({ state }) => state.phase === 'idle' && done());
    });
    await chat.enqueueOrchestratorRun({ projectId: id, stageId: 'topic', ...ids, message });
    await ended;
  }, projectId);
}

async function generate(window: TestWindow, projectId: string): Promise<void> {
  await window.evaluate(
    async (id, whole) => {
      // One failed step ends the wait with its error, but only the completion of the whole
      // workflow ends it well. Completed single steps are passed over.
      const ended = new Promise<void>((done, fail) => {
        appBridge.workflow.onTaskUpdate(({ stepId, status, error }) => {
          if (status === 'failed') fail(new Error(error));
          if (stepId === whole && status === 'completed') done();
        });
      });
      const started = await appBridge.workflow.startVideoProductionGenerate({ projectId: id });
      if (!started.success) throw new Error(started.error);
      await ended;
    },
    projectId,
    WHOLE_WORKFLOW,
  );
}

async function render(window: TestWindow, projectId: string, home: string): Promise<void> {
  await window.evaluate((id) => appBridge.zeravuraru.enqueueRender({ projectId: id }), projectId);
  const film = join(home, '.tessaloom', 'projects', projectId, 'exports/final.mp4');
  // The film's appearance on disk is taken as the end. It is looked for every 50 ms, so the figure
  // can be late by about that much.
  while (!existsSync(film)) await sleep(50);
}

/** How long at least one service was at work, in milliseconds. */
function waitedFor({ gateway, files, search, hosted }: Doubles, from: number, to: number): number {
  const answers = [gateway, files, search, hosted].flatMap(({ requests }) => requests);
  let waited = 0;
  let last = from;
  // Overlapping requests count once: `last` is the end of the time already covered. From 0 to 100,
  // requests at 10–40, 30–60 and 50–55 add 30, 20 and 0, which makes 50. One without an end counts
  // as busy until `to`.
  for (const { time, endTime = to } of answers.toSorted((one, other) => one.time - other.time)) {
    waited += Math.max(0, Math.min(endTime, to) - Math.max(time, last));
    last = Math.max(last, Math.min(endTime, to));
  }
  return waited;
}
