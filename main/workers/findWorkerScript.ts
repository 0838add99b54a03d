import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { writeFileAtomic } from '../../platform/files';

const bundled = new Map<string, Promise<URL>>();

/**
 * The script of a worker thread by the name of its file in this folder. The build puts it into "workers" beside
 * the main bundle's folder; a checkout that runs from source gets it bundled on its first use.
 */
export async function findWorkerScript(name: string | URL): Promise<URL> {
  if (name instanceof URL) return name;
  const built = new URL(`../workers/${name}.js`, import.meta.url);
  if (existsSync(built)) return built;
  const known = bundled.get(name) ?? bundleFromSource(name);
  bundled.set(name, known);
  known.catch(() => bundled.delete(name));
  return known;
}

async function bundleFromSource(name: string): Promise<URL> {
  const { bundleWorkers } = await import('./bundleWorkers');
  const { outputFiles } = await bundleWorkers({ write: false, sourcemap: 'inline' }, name);
  const code = outputFiles![0]!.contents;
  // Below node_modules, so that the packages are found; named by its content, so that it is never out of date.
  const mark = createHash('sha256').update(code).digest('hex').slice(0, 16);
  const script = new URL(`../../node_modules/.cache/tessaloom-workers/${name}-${mark}.mjs`, import.meta.url);
  if (!existsSync(script)) await writeFileAtomic(fileURLToPath(script), code);
  return script;
}
