export { answerOnce, answerProcess, answerRequests } from './answerRequests';
export { runProcess } from './runProcess';
export { runWorker, type WorkerJob } from './runWorker';
export { leaveEndingThreads } from './threads';
export { WorkerClient } from './WorkerClient';
export { WorkerScan } from './WorkerScan';
