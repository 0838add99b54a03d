/*
 * Scans the cache under the projects folder that workerData names, in a worker thread.
 */
import { workerData } from 'node:worker_threads';
import { scanZeravurarusCache } from '../compositions';
import { answerOnce } from './answerRequests';

void answerOnce('ZeravUrarus cache scan worker failed', () => scanZeravurarusCache(workerData.projectsDir));
