import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { BuildOptions, BuildResult, Plugin } from 'esbuild';

/** The entry files of all worker threads below a folder: each lies beside the code that it runs. */
export function findWorkers(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.worker.ts'))
    .map((file) => join(folder, file));
}

/**
 * Bundles worker threads, each into one script named like its entry file. Only what a worker uses gets in: a
 * subsystem's index names all of it, and its windows and services must not come to life a second time.
 */
export async function bundleWorkers(entryFiles: string[], options: BuildOptions): Promise<BuildResult> {
  const { build } = await import('esbuild');
  return build({
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    packages: 'external',
    loader: { '.md': 'text' },
    logLevel: 'warning',
    ...options,
    entryPoints: Object.fromEntries(entryFiles.map((file) => [basename(file, '.ts'), file])),
    plugins: [...(options.plugins ?? []), dropUnusedModules],
  });
}

const dropUnusedModules: Plugin = {
  name: 'drop-unused-modules',
  setup(build) {
    build.onResolve({ filter: /.*/ }, async ({ path, kind, importer, resolveDir, pluginData }) => {
      if (kind === 'entry-point' || pluginData === dropUnusedModules) return undefined;
      const found = await build.resolve(path, { kind, importer, resolveDir, pluginData: dropUnusedModules });
      return { ...found, sideEffects: false };
    });
  },
};
