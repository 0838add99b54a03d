import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import type { AnswerOf, AskOf, Requests } from '../../bridge';
import { app, ipc } from '../../platform/desktop';
import { makeWindow } from '../../tests/askAsWindow';
import { getProjectsDir } from '../folders';

/** The build of this test file. */
const program = mkdtempSync(join(tmpdir(), 'program-'));

/** The folder in which the renderer is looked for from now on; fonts and template are the real ones. */
export function rendererFolder(): string {
  const resources = join(import.meta.dirname, '../../resources');
  vi.spyOn(app, 'folder').mockImplementation((kind) => (kind === 'resources' ? resources : program));
  return join(program, 'platform/compositor');
}

/** Puts a script in the renderer's place. */
export function playRenderer(script: string): void {
  const folder = rendererFolder();
  mkdirSync(join(folder, 'dist'), { recursive: true });
  writeFileSync(join(folder, 'package.json'), '{ "type": "module", "version": "1.2.3" }');
  writeFileSync(join(folder, 'dist/cli.js'), script);
}

/** A home folder of the test's own, with room for projects. */
export function moveHome(): string {
  process.env.HOME = mkdtempSync(join(tmpdir(), 'home-'));
  mkdirSync(getProjectsDir(), { recursive: true });
  return process.env.HOME;
}

/** A window that keeps what it is told. */
export function openWindow() {
  const told: [channel: string, payload: unknown][] = [];
  const window = makeWindow((channel, payload) => void told.push([channel, payload]));
  const ask = <C extends keyof Requests>(channel: C, payload: AskOf<C>) =>
    ipc.invoke(window, channel, payload) as Promise<AnswerOf<C>>;
  return { told, ask };
}
