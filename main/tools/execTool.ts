/*
 * Runs one command for an agent, given as separate arguments. The program and its arguments are
 * checked for a refusal first, then the working folder; only then does the command start, with a
 * short list of environment variables, a time limit and the call's abort signal. Every way out of
 * `execute` after these checks or the run has the same fields, built by one helper.
 */
import { tmpdir } from 'node:os';
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { expandHome, pathIsDirectory, resolveInside } from '../../platform/files';
import { buildZeravurarusCliEnv } from '../compositions';
import { getProjectsDir } from '../folders';
import { findCommandRefusal } from './command/findCommandRefusal';
import { runCommand } from './command/runCommand';
import { TOOL_IDS } from './toolIds';

export function createExecTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.exec,
    description: [
      'Execute a shell command safely. Provide the command as separate arguments (NOT a shell string) to prevent injection.',
      'Examples:',
      '- ["ls", "-la"] with cwd',
      '- ["git", "status"]',
      '- ["node", "--version"]',
      'Blocked: rm, sudo, su, mkfs, dd, curl, wget, ssh, shells, and other dangerous commands.',
    ].join('\n'),
    requireApproval: false,
    inputSchema: z.object({
      command: z
        .array(z.string())
        .min(1)
        .describe('Command and arguments as separate strings, e.g. ["ls", "-la"]'),
      cwd: z.string().optional().describe('Working directory (must be under ~/.tessaloom/projects/)'),
      timeout_ms: z
        .number()
        .min(1000)
        .max(120_000)
        .default(30_000)
        .describe('Timeout in milliseconds (1000-120000)'),
    }),
    async execute({ command, cwd, timeout_ms: timeoutMs }, { abortSignal }) {
      const started = Date.now();
      // Starts from a failure, and each exit overrides only what differs. The duration is measured
      // when this is called, so it has to be called after the run.
      const answer = (result: object) => ({
        success: false,
        stdout: '',
        stderr: '',
        exitCode: null,
        truncated: false,
        duration_ms: Date.now() - started,
        ...result,
      });
      // `["git", "status"]` becomes the program "git" with the arguments `["status"]`.
      const [program = '', ...args] = command;
      const refusal = findCommandRefusal(program, args);
      if (refusal) return answer({ stderr: refusal, error: refusal });

      const folder = cwd === undefined ? undefined : resolveWorkingFolder(cwd);
      // Without `cwd` nothing is checked and `folder` stays undefined. Otherwise there are two
      // ways to fail, a folder outside the roots and one that doesn't exist, and `stderr` tells
      // them apart.
      if (cwd !== undefined && !(folder && (await pathIsDirectory(folder)))) {
        const stderr = folder
          ? `There is no directory ${cwd}`
          : `Working directory must be under ~/.tessaloom/projects/ or /tmp, got: ${cwd}`;
        return answer({ stderr, error: 'Invalid working directory' });
      }

      const run = await runCommand(program, args, {
        cwd: folder,
        env: commandEnvironment(),
        timeoutMs,
        signal: abortSignal,
      });
      const { stdout, stderr, exitCode, ended } = run;
      // Looked at before the exit code, so that the model reads of the time limit and not of a
      // failed command.
      if (ended === 'timeout') {
        const reason = `Command timed out after ${timeoutMs}ms`;
        return answer({
          stdout: stdout.text,
          stderr: reason,
          duration_ms: timeoutMs,
          error: 'Command timed out',
        });
      }
      // An exit code of null counts as a failure too. The command's own `stderr` is preferred; if
      // it is empty, the reason is shown there instead.
      if (exitCode !== 0) {
        const error = run.failure ?? `Command failed with exit code ${exitCode}`;
        return answer({ stdout: stdout.text, stderr: stderr.text || error, exitCode, error });
      }
      // Marks text that was cut, so that the model doesn't take it for the whole output.
      const shown = (stream: typeof stdout) =>
        stream.isCut ? `${stream.text}\n... (output truncated)` : stream.text;
      return answer({
        success: true,
        stdout: shown(stdout),
        stderr: shown(stderr),
        exitCode,
        truncated: stdout.isCut || stderr.isCut,
      });
    },
  });
}

/** The folder itself must lie there, after all links and "..". */
function resolveWorkingFolder(cwd: string): string | undefined {
  const path = expandHome(cwd);
  // The first root that holds the path decides. `tmpdir()` is listed beside "/tmp" because the
  // system's folder for temporary files is often another one, as on macOS and Windows.
  return [getProjectsDir(), '/tmp', tmpdir()].map((root) => resolveInside(root, path)).find(Boolean);
}

/**
 * A variable reaches commands through this list only, so a program that lacks one needs its name
 * added here. Some names exist only on Windows, others only on Unix.
 */
const PASSED_ON = [
  ...['PATH', 'HOME', 'USER', 'LOGNAME', 'LANG', 'LC_ALL', 'LC_CTYPE', 'TZ', 'TERM', 'TMPDIR'],
  ...['SystemRoot', 'ComSpec', 'PATHEXT', 'TEMP', 'TMP', 'USERPROFILE', 'APPDATA', 'LOCALAPPDATA'],
  // The renderer looks for browsers there.
  ...['ProgramFiles', 'ProgramFiles(x86)'],
];

/** What programs need to run. Ours holds keys, which are no business of a command that a model writes. */
function commandEnvironment(): NodeJS.ProcessEnv {
  // Names that aren't set are left out, not passed on as undefined.
  const environment = Object.fromEntries(
    PASSED_ON.filter((name) => process.env[name] !== undefined).map((name) => [name, process.env[name]]),
  );
  try {
    return buildZeravurarusCliEnv(environment);
  } catch {
    // Commands that don't need the additions can still run when these can't be built.
    return environment;
  }
}
