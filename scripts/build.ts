// Bundles the main process, its worker threads, the bridge script, the page and the film renderer into dist/.
import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { type BuildOptions, build } from 'esbuild';
import { build as buildPage } from 'vite';
import { buildBrowserControl } from '../platform/browser-control/build';
import { buildCompositor } from '../platform/compositor/build';
import { buildResolvePackage } from '../platform/resolve/build';
import { bundleWorkers, findWorkers } from '../platform/workers/bundleWorkers';
import { bundleScatteredPackages } from './bundleScatteredPackages';

const root = dirname(import.meta.dirname);
/** Another folder lets two builds run side by side. */
const dist = process.env.TESSALOOM_DIST ?? join(root, 'dist');

const node: BuildOptions = {
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  loader: { '.md': 'text' },
  sourcemap: true,
  logLevel: 'warning',
};

// Windows deletes no files in use, and what a program has started may outlive it for a moment.
rmSync(dist, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });

await Promise.all([
  build({
    ...node,
    entryPoints: { start: join(root, 'main/launch.ts') },
    outdir: join(dist, 'main'),
    // What is imported later stays in files of its own, and is loaded later.
    splitting: true,
    plugins: [bundleScatteredPackages],
    // Some packages still ask for Node's own modules in the old way.
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
  }),
  bundleWorkers(findWorkers(join(root, 'main')), { outdir: join(dist, 'workers'), sourcemap: true }),
  buildCompositor(join(dist, 'platform/compositor')),
  buildBrowserControl(join(dist, 'mcp-servers/browser-control'), {
    icon: join(root, 'resources/assets/tl-icon.png'),
  }),
  buildResolvePackage(join(dist, 'mcp-servers')),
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
