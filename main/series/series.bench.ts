/*
 * Measures how long reading the plan progress of a large series blocks the program. It fills a
 * project in a temporary home folder, times two reads in a row and returns both as figures. The
 * order matters: the second read shows the cost when nothing has changed since the first.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Figure, watchStandstills } from '../../tests/figures';
import { fillEpisodes } from '../../tests/fillSeries';
import { makeProject } from '../../tests/projects';
import { getProjectDir } from '../projects';
import { getEpisodesPlanProgress } from './planProgress';

const EPISODES = 24;

/** How long the program can do nothing else while the progress of a whole series is read. */
export async function bench(): Promise<Figure[]> {
  // Kept so that the `finally` block can put it back and remove the folder even when a measurement
  // throws.
  const home = process.env.HOME;
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  process.env.HOME = folder;
  try {
    const series = await makeProject({ id: 'series', projectType: 'short-drama' }, EPISODES);
    fillEpisodes(getProjectDir(series.id), series.episodes ?? []);
    const first = await watchStandstills(() => getEpisodesPlanProgress(series.id));
    const again = await watchStandstills(() => getEpisodesPlanProgress(series.id));
    const { 'ep-001': progress } = await getEpisodesPlanProgress(series.id);
    // Guards the figures: unless the first episode shows four completed steps, the filled files
    // were not accepted as a plan and the times would mean little.
    if (progress?.completed !== 4) throw new Error(`The plan does not pass: ${JSON.stringify(progress)}`);
    const figure = (name: string, { longest, whole }: typeof first): Figure => ({
      name,
      value: `${longest.toFixed(1)} ms at a time, ${Math.round(whole)} ms in all`,
      aim: 'no more than 50 ms at a time',
    });
    return [
      figure(`Progress of ${EPISODES} episodes with canvases of 80 nodes`, first),
      figure('The same when nothing has changed', again),
    ];
  } finally {
    process.env.HOME = home;
    rmSync(folder, { recursive: true, force: true });
  }
}
