/*
 * Measures what the supervisor costs by itself: an agent that yields prepared events is run
 * through createSupervisor, with a database file in a fresh home. Five runs are timed one after
 * another while watchPauses looks for the longest gap between turns of the event loop, then three
 * runs start together. The medians and the ratio come back as figures beside their aims; a run
 * that does not complete throws instead of being timed.
 */
import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { type Agent, createAgentStorage, type StreamEvent } from '../../../platform/agents';
import { type Figure, median } from '../../../tests/figures';
import { makeProject, useFreshHome } from '../../../tests/projects';
import { keepLogShort, openMemoryDatabase } from '../../memory';
import { chatSessionReadWorkerClient } from '../history/ChatSessionReadWorkerClient';
import { ChatService } from '../sessions/ChatService';
import { createSupervisor } from './createSupervisor';

const TOOL_CALLS = 200;
const TEXTS_PER_CALL = 100;

/** What a long run costs beyond its model: 200 tool calls with large results, and 20,000 pieces of text. */
export async function bench(): Promise<Figure[]> {
  // biome-ignore lint/correctness/useHookAtTopLevel: no hook of a component
  const home = useFreshHome();
  const file = join(home, 'memory.db');
  const database = openMemoryDatabase(file);
  const stopMoving = keepLogShort(database, file);
  // As in the program.
  chatSessionReadWorkerClient.configure(file);
  createAgentStorage({ db: database, id: 'bench' });
  try {
    const chat = new ChatService(database, () => {});
    const supervisor = createSupervisor({ getOrchestrator: () => talker, database, send: () => {}, chat });
    const run = async () => {
      const projectId = `p-${randomUUID()}`;
      await makeProject({ id: projectId });
      const start = performance.now();
      const result = await supervisor.run(
        { projectId, stageId: 'topic', streamId: 's', assistantMessageId: randomUUID(), message: '你好' },
        {
          signal: new AbortController().signal,
          sendChunk: () => {},
          approveTool: async () => true,
          answerSuspension: async () => ({}),
          approveStage: async () => ({ action: 'approve' }),
        },
      );
      if (result.status !== 'completed') throw new Error(result.error);
      return performance.now() - start;
    };
    // The time of this run is dropped, so that what only a first run costs stays out of the
    // median.
    await run();
    const alone: number[] = [];
    const pauses: number[] = [];
    for (let round = 0; round < 5; round++) {
      // The watch has to start before the run, for it counts gaps from its own start.
      const longest = watchPauses();
      alone.push(await run());
      pauses.push(await longest());
    }
    const begin = performance.now();
    await Promise.all([run(), run(), run()]);
    // A third of the common time is the share of one run. If one alone takes 400 ms and three
    // together 1,200 ms, the share is 400 ms and the figure 1.0 times.
    const together = (performance.now() - begin) / 3;
    return [
      {
        name: 'An orchestrator run of 200 tool calls and 20,000 pieces of text, beyond its model',
        value: `${Math.round(median(alone))} ms`,
        aim: 'under 1 s',
      },
      {
        name: 'Longest pause of the main process meanwhile',
        value: `${Math.round(median(pauses))} ms`,
        aim: 'under 50 ms',
      },
      {
        name: 'The same run with two others beside it, against one alone',
        value: `${(together / median(alone)).toFixed(1)} times`,
        aim: 'about 1',
      },
    ];
  } finally {
    // What works on the database file is stopped before the database closes, and the folder goes
    // last.
    stopMoving();
    chatSessionReadWorkerClient.shutdown();
    database.close();
    rmSync(home, { recursive: true, force: true });
  }
}

/** An orchestrator whose model takes no time. */
const talker = {
  id: 'orchestrator',
  stream: async () => {
    const runId = randomUUID();
    const events = talk(runId);
    // Events are pulled one by one, so talk goes on only as fast as the supervisor reads.
    const fullStream = new ReadableStream<StreamEvent>({
      async pull(source) {
        const { done, value } = await events.next();
        if (done) source.close();
        else source.enqueue(value);
      },
    });
    return { runId, fullStream, answer: async () => ({ text: '', end: 'whole' as const }) };
  },
} as unknown as Agent;

async function* talk(runId: string): AsyncGenerator<StreamEvent> {
  const result = { success: true, content: 'x'.repeat(30_000) };
  for (let call = 0; call < TOOL_CALLS; call++) {
    const ids = { toolCallId: `call-${call}`, toolName: 'workspace_read_file' };
    yield { type: 'tool-call', runId, payload: { ...ids, args: { relativePath: 'a.md' } } };
    yield { type: 'tool-result', runId, payload: { ...ids, result } };
    // A turn is given up at pieces 0, 10 and so on to 90: ten for each call, 2,000 in a run.
    // Without them the events would come in one unbroken row.
    for (let piece = 0; piece < TEXTS_PER_CALL; piece++) {
      yield { type: 'text-delta', runId, payload: { text: '一段文字' } };
      // A model's words come one by one.
      if (piece % 10 === 0) await nextTurn();
    }
  }
}

/**
 * Waits for one turn of the event loop after another and keeps the longest time between two. Work
 * that holds the thread delays the next turn and so shows as a gap.
 */
function watchPauses(): () => Promise<number> {
  let longest = 0;
  let last = performance.now();
  let isOver = false;
  const ended = (async () => {
    while (!isOver) {
      await nextTurn();
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    }
  })();
  return async () => {
    isOver = true;
    // The loop sees the flag after its pending turn, so a gap that is still open is counted before
    // the value is read.
    await ended;
    return longest;
  };
}
