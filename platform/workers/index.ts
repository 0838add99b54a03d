export { answerOnce, answerProcess, answerRequests } from './answerRequests';
export { runProcess } from './runProcess';
export { runWorker } from './runWorker';
export { leaveEndingThreads } from './threads';
export { WorkerClient } from './WorkerClient';
export type { WorkerJob } from './WorkerJob';
export { WorkerScan } from './WorkerScan';
