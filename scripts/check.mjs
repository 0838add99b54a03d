// `npm test`: readies the machine, then types, linter, import rules, unit and end-to-end tests.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildIfChanged, root } from './buildIfChanged.mjs';
import { setUp } from './setup.mjs';

setUp({ everything: true });
await buildIfChanged();

const FOLDERS = ['bridge', 'common', 'locales', 'main', 'platform', 'renderer'];

const checks = await Promise.all([
  run('types', 'typescript/bin/tsc', ['-p', '.']),
  run('linter', '@biomejs/biome/bin/biome', ['ci', '--colors=off', '--diagnostic-level=error', '.']),
  run('import rules', 'dependency-cruiser/bin/dependency-cruise.mjs', [
    ...FOLDERS,
    '--config',
    '.dependency-cruiser.cjs',
  ]),
]);
const tests = await run('tests', 'vitest/vitest.mjs', ['run']);
process.exit([...checks, tests].every((passed) => passed) ? 0 : 1);

/** Runs one of the tools; its output appears whole, so that two at once stay readable. */
function run(name, tool, args) {
  return new Promise((done) => {
    const started = Date.now();
    const live = name === 'tests';
    const child = spawn(process.execPath, [join(root, 'node_modules', tool), ...args], {
      cwd: root,
      stdio: ['ignore', live ? 'inherit' : 'pipe', live ? 'inherit' : 'pipe'],
    });
    const output = [];
    child.stdout?.on('data', (piece) => output.push(piece));
    child.stderr?.on('data', (piece) => output.push(piece));
    child.on('exit', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      if (code !== 0) process.stdout.write(Buffer.concat(output));
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s)`);
      done(code === 0);
    });
  });
}
