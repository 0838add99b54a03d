import { WorkerClient } from '../../../platform/workers';
import { getProjectsDir } from '../../folders';
import type { ChatReadOps, ChatReadResult } from './chatSessionReadLogic';

/** What the reader thread is asked: the read itself, and where the projects lie by now. */
type ReaderOps = {
  [Op in keyof ChatReadOps]: { args: ChatReadOps[Op] & { projectsDir?: string }; data: ChatReadResult };
};

/** The thread in which histories are read, so that a long one does not hold up the main process. */
export class ChatSessionReadWorkerClient extends WorkerClient<ReaderOps> {
  constructor() {
    super({ script: new URL('./chatSessionRead.worker.ts', import.meta.url), name: 'Chat session read' });
  }

  /** A long history comes page by page; the answer is the whole. */
  override async run<Op extends keyof ChatReadOps>(op: Op, args: ChatReadOps[Op]): Promise<ChatReadResult> {
    const whole: ChatReadResult = { histories: {}, dirty: [] };
    const add = ({ histories, dirty }: ChatReadResult) => {
      for (const [stage, messages] of Object.entries(histories)) {
        whole.histories[stage] ??= [];
        whole.histories[stage].push(...messages);
      }
      whole.dirty.push(...dirty);
    };
    add(await super.run(op, { ...args, projectsDir: getProjectsDir() }, add));
    return whole;
  }
}

export const chatSessionReadWorkerClient = new ChatSessionReadWorkerClient();
