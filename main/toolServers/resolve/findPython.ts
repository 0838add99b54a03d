import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

export class PythonMissing extends Error {
  readonly reason = 'python_missing';

  constructor(message = 'No supported Python 3.10+ interpreter found') {
    super(message);
  }
}

const NAMES = ['python3.12', 'python3.11', 'python3.10', 'python3.13', 'python3.14', 'python3'];
/** Where macOS keeps programs that a program started from the desktop does not know of. */
const MAC_FOLDERS = ['/opt/homebrew/bin', '/usr/local/bin', '/opt/homebrew/sbin', '/usr/local/sbin'];
const LONGEST_ANSWER_MS = 5000;

/** The interpreters to try, the best first. */
export function listPythons(environment: NodeJS.ProcessEnv, platform: NodeJS.Platform): string[] {
  const candidates = [
    environment.DAVINCI_RESOLVE_MCP_PYTHON?.trim() ?? '',
    ...(platform === 'darwin'
      ? MAC_FOLDERS.slice(0, 2).flatMap((folder) => NAMES.map((name) => join(folder, name)))
      : []),
    ...NAMES,
    // Python for Windows goes by these names alone.
    ...(platform === 'win32' ? ['python', 'py'] : []),
  ];
  return [...new Set(candidates)].filter(Boolean);
}

/** Python may print its version on either output. */
export function isSupportedVersion(output: string): boolean {
  const [, major, minor] = /python\s+(\d+)\.(\d+)/i.exec(output) ?? [];
  return major === '3' && Number(minor) >= 10;
}

/** An interpreter that can set the package up. */
export const findBootstrapPython = sharedWhileItRuns(async () => {
  for (const python of listPythons(process.env, process.platform)) {
    if (await isSupported(python)) return python;
  }
  throw new PythonMissing();
});

/** The interpreter of the environment that the package's set-up makes. */
export function ownPythonIn(installRoot: string): string {
  const isWindows = process.platform === 'win32';
  return join(installRoot, 'venv', ...(isWindows ? ['Scripts', 'python.exe'] : ['bin', 'python']));
}

/** The interpreter for the server: that of its own environment, and only without one any other. */
export async function findRuntimePython(installRoot: string): Promise<string> {
  const own = ownPythonIn(installRoot);
  if (!existsSync(own)) return findBootstrapPython();
  if (await isSupported(own)) return own;
  throw new PythonMissing(`Managed Resolve MCP venv is invalid or unsupported: ${own}`);
}

const isSupported = sharedWhileItRuns((python: string): Promise<boolean> => {
  const isNamedOnly = process.platform === 'darwin' && !isAbsolute(python);
  const PATH = [process.env.PATH, ...MAC_FOLDERS].filter(Boolean).join(delimiter);
  const options = {
    env: isNamedOnly ? { ...process.env, PATH } : process.env,
    timeout: LONGEST_ANSWER_MS,
    killSignal: 'SIGKILL',
    windowsHide: true,
  } as const;
  return new Promise((resolve) => {
    execFile(python, ['--version'], options, (error, stdout, stderr) =>
      resolve(!error && isSupportedVersion(`${stdout}\n${stderr}`)),
    );
  });
});

/** Each part of the settings asks on its own, and each opening anew: whoever asks the same meanwhile gets the same answer. */
function sharedWhileItRuns<Answer>(look: (python: string) => Promise<Answer>) {
  const running = new Map<string, Promise<Answer>>();
  return (python = ''): Promise<Answer> => {
    const answer = running.get(python) ?? look(python).finally(() => running.delete(python));
    running.set(python, answer);
    return answer;
  };
}
