export { WorkerClient } from './WorkerClient';
export { WorkerScan } from './WorkerScan';
