/*
 * Writes the compact copy of a database in a process of its own.
 */
import { writeCompactCopy } from '../../platform/database';
import { answerProcess } from '../../platform/workers/answerRequests';

answerProcess('Rewriting failed', ({ file, copy }: { file: string; copy: string }) =>
  writeCompactCopy(file, copy),
);
