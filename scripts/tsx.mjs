// `node --import ./scripts/tsx.mjs file.ts` runs the program's own modules as they stand, texts included.
import { register } from 'node:module';
import { isMainThread } from 'node:worker_threads';
import 'tsx';

// Threads load their modules as the process does.
if (isMainThread) register('./markdownAsText.ts', import.meta.url);
