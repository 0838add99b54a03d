// `npm test`: readies the machine, then types, linter, import rules, unit and end-to-end tests.
// `npm test FILE ...`: these tests alone.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildIfChanged } from './buildIfChanged.mjs';
import { root, setUp } from './setup.mjs';

const names = process.argv.slice(2);
// At one's desk something that never comes should say so soon. Tests beside the code need no whole program either.
if (names.length > 0 && !names.some((name) => name.includes('e2e'))) {
  process.env.TEST_PATIENCE_MS ??= '10000';
  process.exit(
    (await run('tests', 'vitest/vitest.mjs', ['run', '--project', 'unit', ...names], 'inherit')) ? 0 : 1,
  );
}

setUp({ everything: true });
buildIfChanged();
// The tests of the film renderer take that of the program.
process.env.TEST_COMPOSITOR = join(process.env.TESSALOOM_DIST ?? join(root, 'dist'), 'platform/compositor');

const FOLDERS = ['bridge', 'common', 'locales', 'main', 'platform', 'renderer'];

if (names.length > 0) {
  process.exit((await run('tests', 'vitest/vitest.mjs', ['run', ...names], 'inherit')) ? 0 : 1);
}

const checks = await Promise.all([
  run('types', 'typescript/bin/tsc', ['-p', '.']),
  run('linter', '@biomejs/biome/bin/biome', ['ci', '--colors=off', '--diagnostic-level=error', '.']),
  run('import rules', 'dependency-cruiser/bin/dependency-cruise.mjs', [
    ...FOLDERS,
    '--config',
    '.dependency-cruiser.cjs',
  ]),
]);
const tests = await run('tests', 'vitest/vitest.mjs', ['run'], 'inherit');
process.exit([...checks, tests].every((passed) => passed) ? 0 : 1);

/** Runs one of the tools. Unless it is inherited, its output appears whole, so that several at once stay readable. */
function run(name, tool, args, output = 'pipe') {
  return new Promise((done) => {
    const started = Date.now();
    const child = spawn(process.execPath, [join(root, 'node_modules', tool), ...args], {
      cwd: root,
      stdio: ['ignore', output, output],
    });
    const pieces = [];
    child.stdout?.on('data', (piece) => pieces.push(piece));
    child.stderr?.on('data', (piece) => pieces.push(piece));
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      if (code !== 0) process.stdout.write(Buffer.concat(pieces));
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s)`);
      done(code === 0);
    });
  });
}
