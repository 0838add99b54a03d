import { type ExecFileException, execFile } from 'node:child_process';

const LONGEST_OUTPUT = 64 * 1024 ** 2;

/** A small program of the system that shows something for us, started without a shell. */
export interface HelperProgram {
  program: string;
  args: string[];
  /** Handed over in the environment, where nothing in it can be taken for an option or a command. */
  environment?: Record<string, string>;
}

export function startHelper(
  { program, args, environment }: HelperProgram,
  onEnd: (error: ExecFileException | null, output: string) => void,
) {
  // On Windows a program like this one would bring a terminal of its own.
  const options = { env: { ...process.env, ...environment }, maxBuffer: LONGEST_OUTPUT, windowsHide: true };
  return execFile(program, args, options, onEnd);
}
