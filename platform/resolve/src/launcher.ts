import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

// The command line of the package: "setup" makes its Python environment, "server" speaks with whoever has started it.

const packageFolder = dirname(dirname(fileURLToPath(import.meta.url)));
const root = process.env.DAVINCI_RESOLVE_MCP_INSTALL_ROOT || packageFolder;
const [command = ''] = process.argv.slice(2);

const commands: Record<string, () => ChildProcess> = {
  // Whatever else is asked for ("--clients manual"), nobody else's configuration is written.
  setup: () => run(givenPython() ?? 'python3', ['install.py', root]),
  server: () => run(givenPython() ?? ownPython() ?? 'python3', ['src/server.py']),
};

const start = Object.hasOwn(commands, command) ? commands[command] : undefined;
if (start) {
  passOn(start());
} else {
  console.error(`Usage: davinci-resolve-mcp ${Object.keys(commands).join(' | ')}`);
  process.exitCode = 2;
}

function givenPython(): string | undefined {
  return process.env.DAVINCI_RESOLVE_MCP_PYTHON || undefined;
}

function ownPython(): string | undefined {
  const python = join(root, 'venv', process.platform === 'win32' ? 'Scripts/python.exe' : 'bin/python');
  return existsSync(python) ? python : undefined;
}

function run(python: string, [script = '', ...args]: string[]): ChildProcess {
  // Unbuffered: what Resolve's module prints is wanted in the log while it can still help.
  return spawn(python, ['-u', join(packageFolder, script), ...args], { stdio: 'inherit', windowsHide: true });
}

/** Ends as Python ends, and ends Python when it is told to end. */
function passOn(python: ChildProcess): void {
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const)
    process.on(signal, () => python.kill(signal));
  python.on('error', (error) => {
    console.error(`Python did not start: ${error.message}`);
    process.exitCode = 1;
  });
  python.on('exit', (code) => process.exit(code ?? 1));
}
