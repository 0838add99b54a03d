// What the user starts of an installed program. It lies beside the versions, as `start.mjs`, and opens the one in use.
// Updates never replace it, so it does nothing else and uses nothing but Node.js.
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const { version } = JSON.parse(readFileSync(new URL('installed.json', import.meta.url), 'utf8'));
const program = new URL(`${version}/dist/main/start.js`, import.meta.url);
process.argv[1] = fileURLToPath(program); // by which the program finds its own files
await import(program.href);
