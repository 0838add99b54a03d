/*
 * Answers chat session reads in a worker thread, over one read-only connection that the first
 * request opens and later ones share.
 */
import { workerData } from 'node:worker_threads';
import { type Database, openDatabase } from '../../platform/database';
import { type ChatReadOps, runChatSessionReadOp } from '../chat';
import { setProjectsDir } from '../projects';
import { answerRequests } from './answerRequests';

let database: Database | undefined;

answerRequests('Chat session read failed', (op, args, sendPart) => {
  const { read, projectsDir } = args as { read: ChatReadOps[keyof ChatReadOps]; projectsDir: string };
  // Each request brings the folder along, since a thread has module state of its own.
  setProjectsDir(projectsDir);
  database ??= openDatabase(workerData.memoryDbPath, { readonly: true });
  return runChatSessionReadOp(database, op as keyof ChatReadOps, read, sendPart);
});
