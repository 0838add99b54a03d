#!/usr/bin/env node
import { setTimeout as pause } from 'node:timers/promises';
import { messageOf, Problem } from './Problem';
import { leaveNothing, onStop } from './running';
import { readVersion } from './version';

/**
 * Printed as it stands to standard output; `main` then returns 0, so asking for help counts as
 * success.
 */
const HELP = `Usage: zeravurarus <command> [options]

Works on the folder it is started in, whose index.html is the film.

  lint [--json]                 judge the page
  render [--output <file>]      make the video; options: --fps <n>, --quality draft|standard|high,
                                --format mp4|webm|mov|png-sequence, --workers <n>
  preview [--port <n>]          show the film live
  info [--json]                 say what the folder holds
  doctor [--json]               say what this machine lacks
  transcribe <media>            write down what is said; options: --language auto|zh|en|ja|ko|yue,
                                --model <folder>, --output <file>, --json
  remove-background <media>     make one colour clear; options: --key <colour>, --output <file>

  --help, --version

Settings in the environment: ZERAVURARUS_BROWSER names the browser to use, ZERAVURARUS_PROCESSES
how many of them run side by side, ZERAVURARUS_ENGINE=screenshots makes them take plain screenshots.
`;

/** Loaded when they are needed: the linter need not wait for the browser driver. */
const COMMANDS: Record<string, () => Promise<{ run(args: string[]): Promise<number> }>> = {
  // Each value is a function, so a command's module and what it imports are read only once `main`
  // has picked that command.
  lint: () => import('./commands/lint'),
  render: () => import('./commands/render'),
  preview: () => import('./commands/preview'),
  info: () => import('./commands/info'),
  doctor: () => import('./commands/doctor'),
  transcribe: () => import('./commands/transcribe'),
  'remove-background': () => import('./commands/removeBackground'),
};

/**
 * The exit code of a run that was told to stop, however far the work had come.
 */
const STOPPED = 130;

/**
 * A promise remembers that it was settled, so both the handler below and the wait in `end` see a
 * stop, even one that came earlier.
 */
const stopped = new Promise<void>((resolve) => onStop(resolve));

let isEnding = false;

/**
 * Finishing, failing and being stopped all lead here, perhaps at nearly the same time. The first
 * call decides the exit code; later ones return at once.
 */
async function end(code: number): Promise<void> {
  if (isEnding) return;
  isEnding = true;
  // The callback of a write runs after everything queued before it, so these tell when earlier
  // output has left. `process.exit` would drop what is still waiting for a pipe.
  const written = Promise.all(
    [process.stdout, process.stderr].map((out) => new Promise((done) => out.write('', done))),
  );
  await leaveNothing();
  // Half an answer is none, so a busy reader is waited for, unless we are told to stop.
  await Promise.race([written, stopped.then(() => pause(500))]);
  process.exit(code);
}

async function main([name = '--help', ...args]: string[]): Promise<number> {
  if (name === '--help' || args.includes('--help')) {
    process.stdout.write(HELP);
    return 0;
  }
  if (name === '--version') {
    process.stdout.write(`${readVersion()}\n`);
    return 0;
  }
  // A plain lookup would also find inherited names: `constructor` would give a function instead of
  // an unknown command.
  const load = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
  if (!load) throw new Problem(`There is no command "${name}"`, 2);
  const { run } = await load();
  return run(args);
}

// Whoever reads our output may stop reading; the work goes on.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
void stopped.then(() => end(STOPPED));

main(process.argv.slice(2)).then(
  (code) => end(code),
  (error) => {
    // Cleaning up can make the running command fail; that failure is a result of the ending and is
    // not reported.
    if (isEnding) return;
    process.stderr.write(`${messageOf(error)}\n`);
    return end(error instanceof Problem ? error.exitCode : 1);
  },
);
