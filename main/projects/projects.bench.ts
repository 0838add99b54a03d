/*
 * Times the listing of many projects and the opening of a long series, in a temporary home folder
 * that is filled first and removed at the end. Each figure is the median of its rounds, returned
 * as text beside its aim. The first opening is timed apart from the later ones, which find its
 * work done.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildEpisodeRecord } from '../../common/series';
import { type Figure, median } from '../../tests/figures';
import { makeProject, putFile } from '../../tests/projects';
import { exportSync, fileWatcher, listProjects } from '.';
import { openProject } from './openProject';

const PROJECTS = 1000;
const EPISODES = 24;

/**
 * Rounds run one after another, so they do not compete. The median keeps one slow round from
 * shifting the figure: 10, 11 and 90 give 11.
 */
async function measure(rounds: number, work: () => Promise<unknown>): Promise<string> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return `${median(times).toFixed(1)} ms`;
}

export async function bench(): Promise<Figure[]> {
  const home = process.env.HOME;
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  // The folders are worked out from HOME at each call, so this must come before the first project
  // is made.
  process.env.HOME = folder;
  try {
    for (let at = 0; at < PROJECTS; at++) {
      await makeProject({ id: `project-${at}`, description: 'About tea. '.repeat(20), seriesMode: 'single' });
    }
    const listing = await measure(7, async () => {
      const { length } = await listProjects();
      // A listing that skipped projects would look fast, so the count is checked in every round.
      if (length !== PROJECTS) throw new Error(`Listed ${length} projects`);
    });

    const series = await makeProject({ id: 'series', projectType: 'short-drama' }, EPISODES);
    for (const episode of series.episodes ?? []) {
      const files = {
        'index.html': '<div id="root"></div>',
        'script.md': 'Text. '.repeat(2000),
        'episode.json': JSON.stringify(buildEpisodeRecord(episode, '')),
      };
      for (const [name, text] of Object.entries(files))
        putFile('series', `${episode.workspacePath}/${name}`, text);
    }
    const services = { deleteRenderWorkDirs: async () => ({ deletedBytes: 0, deletedDirCount: 0 }) };
    const open = () => openProject('series', services);
    // Has to run before the repeated measurement, or it would no longer be a first opening.
    const first = await measure(1, open);
    const opening = await measure(7, open);
    return [
      { name: `listing ${PROJECTS} projects`, value: listing, aim: 'under 200 ms' },
      { name: `opening a series of ${EPISODES} episodes`, value: opening, aim: 'under 100 ms' },
      { name: 'the same for the first time', value: first, aim: 'under 100 ms' },
    ];
  } finally {
    // Watchers stop before their folders are deleted, also when a measurement throws.
    fileWatcher.stopAll();
    exportSync.stopAll();
    process.env.HOME = home;
    rmSync(folder, { recursive: true, force: true });
  }
}
