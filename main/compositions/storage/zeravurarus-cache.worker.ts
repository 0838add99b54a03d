/*
 * Scans the projects folder named in workerData once, in a worker thread.
 */
import { workerData } from 'node:worker_threads';
import { answerOnce } from '../../../platform/workers/answerRequests';
import { scanZeravurarusCache } from '..';

void answerOnce('ZeravUrarus cache scan worker failed', () => scanZeravurarusCache(workerData.projectsDir));
