/*
 * Answers history reads in a thread of its own; each request sets the projects folder before
 * reading, because milestones are looked up in the files there.
 */
import { workerData } from 'node:worker_threads';
import { type Database, openDatabase } from '../../../platform/database';
import { answerRequests } from '../../../platform/workers/answerRequests';
import { setProjectsDir } from '../../folders';
import { type ChatReadOps, runChatSessionReadOp } from './chatSessionReadLogic';

/**
 * Opened by the first request and kept for later ones.
 */
let database: Database | undefined;

answerRequests('Chat session read failed', (op, args, sendPart) => {
  const { projectsDir, ...read } = args as ChatReadOps['loadSession'] & { projectsDir: string };
  setProjectsDir(projectsDir);
  database ??= openDatabase(workerData.memoryDbPath, { readonly: true });
  return runChatSessionReadOp(database, op as 'loadSession', read, sendPart);
});
