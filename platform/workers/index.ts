export { answerOnce, answerRequests } from './answerRequests';
export { leaveEndingThreads } from './threads';
export { WorkerClient } from './WorkerClient';
export { WorkerScan } from './WorkerScan';
