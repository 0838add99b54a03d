import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../platform/database';
import { type ChatReadOps, runChatSessionReadOp } from '../chat';
import { setProjectsDir } from '../projects';
import { answerRequests } from './answerRequests';

const database = openDatabase(workerData.memoryDbPath, { readonly: true });

answerRequests('Chat session read failed', (op, args, sendPart) => {
  const { read, projectsDir } = args as { read: ChatReadOps[keyof ChatReadOps]; projectsDir: string };
  setProjectsDir(projectsDir);
  return runChatSessionReadOp(database, op as keyof ChatReadOps, read, sendPart);
});
