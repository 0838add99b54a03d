// `node --import ./scripts/tsx.mjs file.ts` runs the program's own modules as they stand, texts included.
import { register } from 'node:module';
import 'tsx';

register('./markdownAsText.ts', import.meta.url);
