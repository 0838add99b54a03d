import { fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { findWorkerScript } from './findWorkerScript';
import { errorOf, type WorkerOutcome } from './messages';
import type { WorkerJob } from './WorkerJob';
import { withinLimits } from './withinLimits';

const KEPT_WORDS = 500;
/** Windows would open one for a moment. Node.js passes this on, though its types do not say so. */
const NO_CONSOLE = { windowsHide: true };

/**
 * The same as `runWorker` in a process of its own, for native libraries: some end the whole process when they do not
 * like a file, and none can be interrupted inside a thread. The other side is `answerProcess`; what it sends ahead of
 * its answer goes to `onPart`.
 */
export async function runProcess<Result>(
  job: WorkerJob,
  startData: object,
  signal?: AbortSignal,
  onPart?: (part: unknown) => void,
): Promise<Result> {
  const file = fileURLToPath(await findWorkerScript(job.script));
  signal?.throwIfAborted();
  const child = fork(file, {
    execArgv: [],
    serialization: 'advanced',
    ...NO_CONSOLE,
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
  const kill = () => void child.kill('SIGKILL');
  process.once('exit', kill);
  try {
    return await withinLimits<Result>(job, signal, (resolve, reject) => {
      let lastWords = '';
      child.stderr!.setEncoding('utf8').on('data', (text: string) => {
        lastWords = (lastWords + text).slice(-KEPT_WORDS);
      });
      child.on('error', reject);
      child.on('message', (outcome: WorkerOutcome | { part: unknown }) => {
        if ('part' in outcome) onPart?.(outcome.part);
        else if (outcome.success) resolve(outcome.data as Result);
        else reject(errorOf(outcome, job.texts.failed));
      });
      child.on('close', (code) => {
        const reason = lastWords.trim().split('\n').at(-1);
        reject(new Error(`${job.texts.exited} with exit code ${code}${reason ? `: ${reason}` : ''}`));
      });
      // A process that is gone already says so itself.
      child.send(startData, () => undefined);
    });
  } finally {
    process.off('exit', kill);
    kill();
  }
}
