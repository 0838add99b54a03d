import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { BuildOptions, BuildResult, Plugin } from 'esbuild';

/**
 * Bundles the worker threads of this folder, or the one named, each into one script. Only what a worker uses gets
 * in: a subsystem's index names all of it, and its windows and services must not come to life a second time.
 */
export async function bundleWorkers(options: BuildOptions, name?: string): Promise<BuildResult> {
  const folder = import.meta.dirname;
  const names = readdirSync(folder).filter((file) => file.endsWith('.worker.ts'));
  const entryPoints = names
    .filter((file) => !name || file === `${name}.ts`)
    .map((file) => join(folder, file));
  if (name && entryPoints.length === 0) throw new Error(`There is no worker "${name}"`);
  const { build } = await import('esbuild');
  return build({
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    packages: 'external',
    logLevel: 'warning',
    ...options,
    entryPoints,
    plugins: [dropUnusedModules],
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
