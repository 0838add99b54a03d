// Bundles the main process, its worker threads, the bridge script and the page into dist/.
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { type BuildOptions, build } from 'esbuild';
import { build as buildPage } from 'vite';

const root = dirname(import.meta.dirname);
/** Another folder lets two builds run side by side. */
const dist = process.env.TESSALOOM_DIST ?? join(root, 'dist');

const node: BuildOptions = {
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  packages: 'external',
  sourcemap: true,
  logLevel: 'warning',
};

rmSync(dist, { recursive: true, force: true });

const workersFolder = join(root, 'main/workers');
const workers = existsSync(workersFolder)
  ? readdirSync(workersFolder).filter((name) => name.endsWith('Worker.ts'))
  : [];

await Promise.all([
  build({ ...node, entryPoints: [join(root, 'main/start.ts')], outdir: join(dist, 'main') }),
  build({
    ...node,
    entryPoints: workers.map((name) => join(workersFolder, name)),
    outdir: join(dist, 'workers'),
  }),
  build({
    bundle: true,
    platform: 'browser',
    format: 'iife',
    target: 'chrome120',
    logLevel: 'warning',
    entryPoints: [join(root, 'bridge/bridgeScript.ts')],
    outfile: join(dist, 'bridgeScript.js'),
  }),
  buildPage({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: join(dist, 'renderer'), emptyOutDir: true },
  }),
]);
