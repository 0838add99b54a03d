// Bundles the command line: the entry script, and beside it what the pages of a film are given.
import { chmodSync, copyFileSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { build } from 'esbuild';

const here = import.meta.dirname;

/** Writes the package of the command line into a folder of its own. */
export async function buildCompositor(folder: string): Promise<void> {
  rmSync(folder, { recursive: true, force: true });
  const target = join(folder, 'dist');
  const gsap = join(target, 'assets', 'gsap');
  mkdirSync(gsap, { recursive: true });
  const source = dirname(createRequire(import.meta.url).resolve('gsap/dist/gsap.min.js'));
  for (const name of readdirSync(source)) {
    if (name.endsWith('.min.js')) copyFileSync(join(source, name), join(gsap, name));
  }
  copyFileSync(join(here, 'package.json'), join(folder, 'package.json'));
  copyFileSync(join(here, 'src/page/player.html'), join(target, 'assets/player.html'));
  await Promise.all([
    build({
      entryPoints: [join(here, 'src/cli.ts')],
      outdir: target,
      bundle: true,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      // Packages inside the bundle still ask for Node's own modules in the old way.
      banner: {
        js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
      },
      logLevel: 'warning',
    }),
    build({
      entryPoints: [join(here, 'src/page/runtime.ts'), join(here, 'src/page/player.ts')],
      outdir: join(target, 'assets'),
      bundle: true,
      platform: 'browser',
      format: 'iife',
      target: 'chrome120',
      minify: true,
      logLevel: 'warning',
    }),
  ]);
  // The agents' commands call it by its path alone.
  chmodSync(join(target, 'cli.js'), 0o755);
}
