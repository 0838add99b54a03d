// Bundles the server that steers the user's browser, and the extension with which he lets it in.
import { copyFileSync, cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { zipSync } from 'fflate';

const here = import.meta.dirname;

export interface BuildOptions {
  /** The extension's icon, a PNG file. */
  icon: string;
  /** The port at which the extension looks for the server, in place of the usual one. */
  port?: number;
}

/** Writes the server, the extension and its archive into a folder of their own. */
export async function buildBrowserControl(folder: string, { icon, port }: BuildOptions): Promise<void> {
  rmSync(folder, { recursive: true, force: true });
  const extension = join(folder, 'extension');
  mkdirSync(extension, { recursive: true });
  for (const name of ['manifest.json', 'popup.html', '_locales']) {
    cpSync(join(here, 'extension', name), join(extension, name), { recursive: true });
  }
  copyFileSync(icon, join(extension, 'icon.png'));
  await Promise.all([
    build({
      entryPoints: [join(here, 'server/main.ts')],
      outfile: join(folder, 'server/index.bundle.mjs'),
      bundle: true,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      // The sockets do without these, and look for them all the same.
      external: ['bufferutil', 'utf-8-validate'],
      // Packages inside the bundle still ask for Node's own modules in the old way.
      banner: {
        js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
      },
      logLevel: 'warning',
    }),
    build({
      entryPoints: [join(here, 'extension/worker.ts'), join(here, 'extension/popup.ts')],
      outdir: extension,
      bundle: true,
      platform: 'browser',
      format: 'esm',
      target: 'chrome120',
      define: { SERVER_PORT: String(port ?? 'undefined') },
      logLevel: 'warning',
    }),
  ]);
  // Not in a folder of its own: systems make one when they unpack it, and the browser wants the innermost.
  const files = readdirSync(extension, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
  const entries = files.map((file) => [
    file.slice(extension.length + 1).replaceAll('\\', '/'),
    new Uint8Array(readFileSync(file)),
  ]);
  writeFileSync(join(folder, 'extension.zip'), zipSync(Object.fromEntries(entries)));
}
