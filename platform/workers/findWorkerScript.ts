import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { writeFileAtomic } from '../files';

const bundled = new Map<string, Promise<URL>>();

/**
 * The script of a worker thread, by the address of its entry file ("x.worker.ts") or of a script that runs as it is.
 * The build puts the workers into "workers" beside the main bundle's folder; a checkout that runs from source gets
 * each bundled on its first use.
 */
export async function findWorkerScript(entry: URL): Promise<URL> {
  if (!entry.pathname.endsWith('.worker.ts')) return entry;
  const name = basename(entry.pathname, '.ts');
  const built = new URL(`../workers/${name}.js`, entry);
  if (existsSync(built)) return built;
  const known = bundled.get(entry.href) ?? bundleFromSource(fileURLToPath(entry), name);
  bundled.set(entry.href, known);
  known.catch(() => bundled.delete(entry.href));
  return known;
}

async function bundleFromSource(entryFile: string, name: string): Promise<URL> {
  const { bundleWorkers } = await import('./bundleWorkers');
  const { outputFiles } = await bundleWorkers([entryFile], {
    write: false,
    sourcemap: 'inline',
    outdir: '.',
  });
  const code = outputFiles![0]!.contents;
  // Below node_modules, so that the packages are found; named by its content, so that it is never out of date.
  const mark = createHash('sha256').update(code).digest('hex').slice(0, 16);
  const script = new URL(`../../node_modules/.cache/tessaloom-workers/${name}-${mark}.mjs`, import.meta.url);
  if (!existsSync(script)) await writeFileAtomic(fileURLToPath(script), code);
  return script;
}
