import { join } from 'node:path';
import { type ProgramOptions, startProgram, type TestProgram } from '../../platform/desktop/testing';

const dist = process.env.TESSALOOM_DIST ?? join(import.meta.dirname, '../../dist');

export const programFile = join(dist, 'main/start.js');

/** Starts the built program without a display, in a home folder of its own. */
export function startStudio(options: Omit<ProgramOptions, 'args'> = {}): Promise<TestProgram> {
  return startProgram({ args: [programFile], ...options });
}
