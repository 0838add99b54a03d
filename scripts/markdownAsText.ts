// Markdown files are imported as texts. The bundler does that by itself; this teaches it to Vite and to Node.
import { readFile } from 'node:fs/promises';
import type { LoadHook } from 'node:module';
import type { Plugin } from 'vite';

const readAsModule = async (file: string | URL) =>
  `export default ${JSON.stringify(await readFile(file, 'utf8'))};`;

/** Vite's way, for the page and the tests. */
export const markdownAsText: Plugin = {
  name: 'markdown-as-text',
  load: (id) => (id.endsWith('.md') ? readAsModule(id) : undefined),
};

/** Node's way: what `register` of node:module takes from this file. */
export const load: LoadHook = async (url, context, next) =>
  url.endsWith('.md')
    ? { format: 'module', shortCircuit: true, source: await readAsModule(new URL(url)) }
    : next(url, context);
