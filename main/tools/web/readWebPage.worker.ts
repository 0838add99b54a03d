/*
 * Runs `readWebPage` in a worker thread on the bytes handed over at its start, and answers once.
 */
import { workerData } from 'node:worker_threads';
import { answerOnce } from '../../../platform/workers';
import { readWebPage } from './readWebPage';

const { bytes, contentType }: { bytes: Uint8Array; contentType: string } = workerData;

void answerOnce('The page cannot be read', () => readWebPage(bytes, contentType));
