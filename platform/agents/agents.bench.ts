/*
 * Times three things and returns them as figures with their aims: the cost an agent run adds to a
 * streamed answer, the recall of a long thread, and the listing of many waiting runs. A local
 * server plays the model, and a database in a temporary folder holds the data, which is filled in
 * just before the measurement that needs it. Each measurement checks its own outcome and throws if
 * it is wrong, so that work left undone cannot pass for speed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Figure, median } from '../../tests/figures';
import { openDatabase } from '../database';
import {
  AGENT_LOOP_WORKFLOW,
  createAgent,
  createAgentRuntime,
  createAgentStorage,
  createMemory,
  type ModelEndpoint,
} from '.';
import { park } from './run/parking';
import { type Call, newRunState, type Question, questionOf, type RunState } from './state';

const PIECES = 10_000;
const MESSAGES = 10_000;
const WAITING = 200;
const LONGEST_ARGUMENT = 1_000_000;
const ROUNDS = 5;

/** What a run adds to each streamed piece of text, and how long a long thread and many waiting runs hold up the program. */
export async function bench(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'agents-bench-'));
  const db = openDatabase(join(folder, 'memory.db'));
  const server = createServer(async (request, response) => {
    // Reads the request to its end before answering; its content does not matter.
    for await (const _ of request);
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    for (let piece = 0; piece < PIECES; piece += 1) {
      response.write('data: {"choices":[{"index":0,"delta":{"content":"word "},"finish_reason":null}]}\n\n');
    }
    response.end('data: {"choices":[{"index":0,"delta":{},"finish_reason":"stop"}]}\n\ndata: [DONE]\n\n');
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens. The
  // address below depends on this wait.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
  const endpoint: ModelEndpoint = { id: 'custom/bench', url, apiKey: 'none' };
  const storage = createAgentStorage({ db, id: 'bench' });
  const memory = createMemory({
    storage,
    options: {
      lastMessages: 20,
      observationalMemory: {
        model: () => endpoint,
        observation: {
          attachments: false,
          messageTokens: 30_000,
          blockFactor: 1.5,
          bufferWhileIdle: false,
          instruction: '',
        },
        reflection: { observationTokens: 40_000 },
      },
    },
  });
  const runtime = createAgentRuntime({ agents: {}, tools: {}, workflows: {}, memory });
  const agent = createAgent({ id: 'bench', name: 'Bench', instructions: '', model: endpoint, memory });
  try {
    // The baseline: the same answer read without an agent. With 700 ms for the run and 200 ms for
    // this, the figure would be 500 / 10,000 = 0.05 ms per piece.
    const raw = await timeOf(async () => {
      const response = await fetch(`${url}/chat/completions`, { method: 'POST', body: '{}' });
      for await (const _ of response.body as ReadableStream<Uint8Array>);
    });
    const run = await timeOf(async () => {
      const { fullStream } = await agent.stream([{ role: 'user', content: 'Go' }]);
      let pieces = 0;
      for await (const { type } of fullStream as ReadableStream<{ type: string }>)
        pieces += Number(type === 'text-delta');
      if (pieces !== PIECES) throw new Error(`The run gave ${pieces} of ${PIECES} pieces.`);
    });

    const content = JSON.stringify({
      parts: [{ type: 'text', text: 'Some words about the film. '.repeat(15) }],
    });
    // One transaction for all the inserts, which would otherwise be committed one by one and slow
    // the preparation down.
    db.transaction(() => {
      for (let number = 0; number < MESSAGES; number += 1) {
        const role = number % 2 === 0 ? 'user' : 'assistant';
        storage.addMessage({ threadId: 'long', resourceId: 'bench', role, content });
      }
    });
    const recall = await timeOf(async () => {
      if (memory.recall('long').length < 20) throw new Error('The thread was not recalled.');
    });

    // A call that waits for approval is what a question can be made from; its argument gives each
    // stored run its size.
    const call: Call = {
      id: 'call',
      name: 'write',
      args: { text: 'x'.repeat(LONGEST_ARGUMENT) },
      phase: { at: 'approval' },
    };
    const thread = { threadId: 'waiting', resourceId: 'bench' };
    const state = {
      ...newRunState(),
      thread,
      transcript: [{ role: 'assistant', text: '', calls: [call] }],
    } as RunState;
    // The runs share one state and differ in their run id. Together they carry 200 × 1,000,000
    // characters of arguments, so a listing that read them all would show in the time.
    for (let run = 0; run < WAITING; run += 1) {
      const question = questionOf(call) as Question;
      const parking = { runId: String(run), agentId: 'bench', state, question, requestContext: {} };
      park({ ...agent.config, resumeSuspendedTools: true }, parking);
    }
    const list = await timeOf(async () => {
      const runs = storage.listSnapshots(AGENT_LOOP_WORKFLOW, 'bench');
      if (runs.length !== WAITING) throw new Error(`${runs.length} of ${WAITING} runs were listed.`);
    });
    return [
      {
        name: `Agent run, ${PIECES} streamed pieces: time per piece beyond the raw stream`,
        value: `${(Math.max(0, run - raw) / PIECES).toFixed(4)} ms (run ${run.toFixed(0)} ms, raw stream ${raw.toFixed(0)} ms)`,
        aim: 'under 0.1 ms',
      },
      {
        name: `Agent memory: recall from a thread of ${MESSAGES} messages`,
        value: `${recall.toFixed(1)} ms`,
        aim: 'under 20 ms',
      },
      {
        name: `Agents: list ${WAITING} runs that wait with arguments of ${LONGEST_ARGUMENT / 1_000_000} MB each`,
        value: `${list.toFixed(1)} ms`,
        aim: 'under 50 ms',
      },
    ];
  } finally {
    // The runtime is shut down while server and database are still open, and the database is
    // closed before its folder is deleted. Open connections are cut because they could keep the
    // server from closing.
    await runtime.shutdown();
    server.closeAllConnections();
    server.close();
    db.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function timeOf(work: () => Promise<void>): Promise<number> {
  // The first pass is not timed, so one-off costs such as compiling and filling caches stay out.
  // The work thus runs six times and must be repeatable.
  await work();
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  // The median keeps a single slow round from shifting the figure.
  return median(times);
}
