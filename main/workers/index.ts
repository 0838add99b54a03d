export { leaveEndingThreads, WorkerClient } from './WorkerClient';
export { WorkerScan } from './WorkerScan';
