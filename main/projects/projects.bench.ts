import { mkdtempSync, rmSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildEpisodeRecord } from '../../common/series';
import { exportSync, fileWatcher, getProjectDir, listProjects } from '.';
import { makeProject, putFile } from './fixtures';
import { openProject } from './openProject';

const PROJECTS = 1000;
const EPISODES = 24;

const median = (times: number[]) =>
  times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)]!;

async function measure(rounds: number, work: () => Promise<unknown>): Promise<string> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return `${median(times).toFixed(1)} ms`;
}

export async function bench(): Promise<{ name: string; value: string; aim: string }[]> {
  const home = process.env.HOME;
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  process.env.HOME = folder;
  try {
    for (let at = 0; at < PROJECTS; at++) {
      await makeProject({ id: `project-${at}`, description: 'About tea. '.repeat(20), seriesMode: 'single' });
    }
    const listing = await measure(7, async () => {
      const { length } = await listProjects();
      if (length !== PROJECTS) throw new Error(`Listed ${length} projects`);
    });

    const series = await makeProject({ id: 'series', projectType: 'short-drama' }, EPISODES);
    for (const episode of series.episodes ?? []) {
      await mkdir(join(getProjectDir('series'), episode.workspacePath), { recursive: true });
      const files = { 'index.html': '<div id="root"></div>', 'script.md': 'Text. '.repeat(2000) };
      for (const [name, text] of Object.entries(files))
        putFile('series', `${episode.workspacePath}/${name}`, text);
      const record = JSON.stringify(buildEpisodeRecord(episode, ''));
      await writeFile(join(getProjectDir('series'), episode.workspacePath, 'episode.json'), record);
    }
    const services = { deleteRenderWorkDirs: async () => ({ deletedBytes: 0, deletedDirCount: 0 }) };
    const open = () => openProject('series', services);
    const first = await measure(1, open);
    const opening = await measure(7, open);
    return [
      { name: `listing ${PROJECTS} projects`, value: listing, aim: 'under 200 ms' },
      { name: `opening a series of ${EPISODES} episodes`, value: opening, aim: 'under 100 ms' },
      { name: 'the same for the first time', value: first, aim: 'under 100 ms' },
    ];
  } finally {
    fileWatcher.stopAll();
    exportSync.stopAll();
    process.env.HOME = home;
    rmSync(folder, { recursive: true, force: true });
  }
}
