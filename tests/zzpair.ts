/*
 * Starts two builds in turn, eight times each with a new home, and prints for each the sorted
 * times until the recent projects show and until the page's navigation began.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startProgram } from '../platform/desktop/testing';
const times: Record<string, number[][]> = {};
for (let i = 0; i < 8; i++) for (const d of ['dist-oldground', 'dist-ground']) {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const t0 = Date.now();
  const studio = await startProgram({ args: [`/work/main/node_modules/.cache/${d}/main/start.js`], home });
  const window = await studio.window();
  await window.waitFor('.project-list-recent');
  const done = Date.now() - t0;
  // Both timeOrigin and Date.now count milliseconds since the epoch, so one can be taken from the
  // other.
  const origin = Number(await window.evaluate('performance.timeOrigin'));
  (times[d] ??= []).push([done, origin - t0]);
  await studio.quit();
}
for (const [d, rows] of Object.entries(times)) { const m = (k: number) => rows.map((r) => r[k]!).sort((a, b) => a - b); console.log(d, 'usable', m(0).map(Math.round).join(' '), '| navigation', m(1).map(Math.round).join(' ')); }
process.exit(0);
