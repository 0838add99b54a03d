export { leaveEndingThreads } from './threads';
export { WorkerClient } from './WorkerClient';
export { WorkerScan } from './WorkerScan';
