import { readFileSync } from 'node:fs';
import { workerData } from 'node:worker_threads';
import { answerOnce } from '../../../platform/workers';
import { detectBeats } from './detectBeats';

/** The sound as 32-bit floating-point samples, one channel, without a head. */
const { pcmFile }: { pcmFile: string } = workerData;

void answerOnce('Beat detection failed', () => {
  const { buffer, byteOffset, length } = readFileSync(pcmFile);
  return detectBeats(new Float32Array(buffer, byteOffset, Math.floor(length / 4)));
});
