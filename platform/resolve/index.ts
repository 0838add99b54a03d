import { join } from 'node:path';
import { name, version } from './package.json';

/** What the studio knows of the package: how it is called, and what must lie in it. */
export const RESOLVE_PACKAGE = {
  name,
  version,
  archive: `${name}-${version}.tgz`,
  manifest: 'davinci-resolve-bootstrap.manifest.json',
  launcher: join('bin', `${name}.mjs`),
  requiredPaths: [join('bin', `${name}.mjs`), 'install.py', join('src', 'server.py'), 'scripts'],
} as const;

/** The manifest, whose `integrity` guards the archive against damage. */
export interface ResolvePackageManifest {
  name: string;
  version: string;
  tarballUrl: string;
  integrity: string;
  commit: string;
}
