import { parentPort } from 'node:worker_threads';
import { messageOf } from '../errors';
import type { WorkerAnswer, WorkerOutcome, WorkerRequest } from './messages';

/** `sendPart` sends a piece of a long answer ahead, so that nobody has to take it in at one go. */
type Work = (op: string, args: unknown, sendPart: (part: unknown) => void) => unknown;

/** The worker's side of a long-lived thread. `oneByOne` starts a request only when the one before is answered. */
export function answerRequests(failure: string, work: Work, options: { oneByOne?: boolean } = {}): void {
  let last: Promise<void> = Promise.resolve();
  parentPort!.on('message', ({ requestId, op, args }: WorkerRequest) => {
    const answer = async () => {
      const send = (answer: WorkerOutcome | { part: unknown }) =>
        parentPort!.postMessage({ requestId, ...answer } satisfies WorkerAnswer);
      send(await settle(failure, () => work(op, args, (part) => send({ part }))));
    };
    if (options.oneByOne) last = last.then(answer);
    else void answer();
  });
}

/** The worker's side of a thread that lives for one piece of work and then ends by itself. */
export async function answerOnce(failure: string, work: () => unknown): Promise<void> {
  parentPort!.postMessage(await settle(failure, work));
}

async function settle(failure: string, work: () => unknown): Promise<WorkerOutcome> {
  try {
    return { success: true, data: await work() };
  } catch (error) {
    return { success: false, error: messageOf(error, failure), code: (error as { code?: unknown })?.code };
  }
}

/** The side of the process that `runProcess` starts. It ends with its answer, or with the program. */
export function answerProcess<StartData>(
  failure: string,
  work: (startData: StartData, sendPart: (part: unknown) => void) => unknown,
): void {
  process.once('disconnect', () => process.exit());
  process.once('message', async (startData) => {
    const sendPart = (part: unknown) => void process.send!({ part });
    const outcome = await settle(failure, () => work(startData as StartData, sendPart));
    process.send!(outcome, () => process.disconnect());
  });
}
