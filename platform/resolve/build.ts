// Packs the tool server into its archive, and writes the manifest that vouches for it.
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { build } from 'esbuild';
import { create } from 'tar';
import { RESOLVE_PACKAGE, type ResolvePackageManifest } from '.';

const here = import.meta.dirname;
const FILES = ['package.json', 'install.py', 'src/server.py', 'scripts'];
/** The same sources make the same archive, whenever they are packed. */
const PACKED_AT = new Date('2020-01-01T00:00:00Z');

/** Writes archive and manifest into a folder, which may hold other packages. */
export async function buildResolvePackage(folder: string): Promise<void> {
  const { name, version, archive, manifest, launcher } = RESOLVE_PACKAGE;
  const work = mkdtempSync(join(tmpdir(), 'resolve-package-'));
  const root = join(work, 'package');
  try {
    for (const file of FILES) {
      mkdirSync(dirname(join(root, file)), { recursive: true });
      // Python leaves its own files beside those that a test has run.
      const filter = (path: string) => !path.includes('__pycache__');
      cpSync(join(here, file), join(root, file), { recursive: true, filter });
    }
    await build({
      entryPoints: [join(here, 'src/launcher.ts')],
      outfile: join(root, launcher),
      bundle: true,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      logLevel: 'warning',
    });
    mkdirSync(folder, { recursive: true });
    const file = join(folder, archive);
    await create({ file, cwd: work, gzip: true, portable: true, mtime: PACKED_AT }, ['package']);
    const digest = createHash('sha512').update(readFileSync(file)).digest();
    const written: ResolvePackageManifest = {
      name,
      version,
      tarballUrl: archive,
      integrity: `sha512-${digest.toString('base64')}`,
      // It has no repository of its own: its content names its state.
      commit: digest.toString('hex').slice(0, 40),
    };
    writeFileSync(join(folder, manifest), `${JSON.stringify(written, null, 2)}\n`);
  } finally {
    rmSync(work, { recursive: true, force: true });
  }
}
