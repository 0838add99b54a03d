import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { root } from './setup.mjs';

const stamp = join(root, 'dist', 'built-from');
const SOURCES = [
  'bridge',
  'common',
  'locales',
  'main',
  'platform',
  'renderer',
  'resources/instructions',
  'scripts',
  'package-lock.json',
  'vite.config.ts',
];

/** Whether dist/ was built from just these files. */
export function isBuilt(state = fingerprint()) {
  return existsSync(stamp) && readFileSync(stamp, 'utf8') === state;
}

/** Builds into dist/ where that is needed. */
export function buildIfChanged() {
  const state = fingerprint();
  if (isBuilt(state)) return;
  console.log('Building ...');
  const build = spawnSync(process.execPath, ['--import', 'tsx', join(root, 'scripts/build.ts')], {
    cwd: root,
    stdio: 'inherit',
  });
  if (build.status !== 0) process.exit(build.status ?? 1);
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, state);
}

/** Names, sizes and times of all sources: quicker than reading them, and enough to notice a change. */
function fingerprint() {
  const hash = createHash('sha256');
  const visit = (path) => {
    const facts = statSync(path);
    if (!facts.isDirectory()) {
      hash.update(`${path}\0${facts.size}\0${facts.mtimeMs}\n`);
      return;
    }
    for (const name of readdirSync(path).sort()) {
      if (name !== 'dist' && name !== 'node_modules' && !name.includes('.test.')) visit(join(path, name));
    }
  };
  for (const source of SOURCES) visit(join(root, source));
  return hash.digest('hex');
}
