export { answerOnce, answerRequests } from './answerRequests';
export { runWorker, type WorkerJob } from './runWorker';
export { leaveEndingThreads } from './threads';
export { WorkerClient } from './WorkerClient';
export { WorkerScan } from './WorkerScan';
