import { stat } from 'node:fs/promises';
import { VUDEZI_BRIEF_FILE_NAME } from '../../common/breakdown';
import { type ProjectRecord, placeAtWork, placeOf, wholeSeries } from '../../common/project';
import { findEpisode } from '../../common/series';
import {
  EPISODE_PLAN_FILES,
  type EpisodePlanProgress,
  PLAN_FILE_PRIMITIVES,
  summarizePlanFileStatus,
} from '../../common/storyboard';
import { fileOf, ORIGINS_FILE_NAME, readProjectTypeAndAspectRatio, validatePlanStep } from '../projects';
import { getStoredVoiceIds } from '../settings';
import { requireSeriesProject } from './requireSeriesProject';

/**
 * The checks of the series that was asked for last, by file, each with the state in which the files were. A canvas saves
 * itself every few seconds; all others are as they were.
 */
let checked: { projectId: string; verdicts: Map<string, { state: string; ok: boolean }> } | undefined;

/** By episode id: which plan files pass the check that their planning step must pass. */
export async function getEpisodesPlanProgress(
  projectId: string,
): Promise<Record<string, EpisodePlanProgress>> {
  const project = await requireSeriesProject(projectId);
  if (checked?.projectId !== projectId) checked = { projectId, verdicts: new Map() };
  const { verdicts } = checked;
  const rules = JSON.stringify([await readProjectTypeAndAspectRatio(projectId), getStoredVoiceIds()]);

  async function isDone(episodeId: string, name: (typeof EPISODE_PLAN_FILES)[number]): Promise<boolean> {
    const file = `${episodeId}/${name}`;
    const state = `${rules} ${await stateOfFiles(project, episodeId, name)}`;
    const last = verdicts.get(file);
    if (last?.state === state) return last.ok;
    const { ok } = await validatePlanStep(projectId, PLAN_FILE_PRIMITIVES[name], {
      episodeIdHint: episodeId,
    });
    verdicts.set(file, { state, ok });
    return ok;
  }

  const progress: Record<string, EpisodePlanProgress> = {};
  // One after the other: between two canvases the program has time for everything else.
  for (const { id } of project.episodes ?? []) {
    const done: Record<string, boolean> = {};
    for (const name of EPISODE_PLAN_FILES) done[name] = await isDone(id, name);
    progress[id] = summarizePlanFileStatus(done);
  }
  return progress;
}

/**
 * Changes with each file that the check of one reads: what agents have written, whether the storyboard needs prompts, and a
 * replication also its script and its breakdown.
 */
async function stateOfFiles(project: ProjectRecord, episodeId: string, name: string): Promise<string> {
  const place = findEpisode(project, episodeId) ? placeOf(project, episodeId) : placeAtWork(project);
  const files = [
    fileOf(place, name),
    fileOf(place, 'script.md'),
    fileOf(place, ORIGINS_FILE_NAME),
    fileOf(place, 'storyboard.md'),
    fileOf(wholeSeries(project.id), VUDEZI_BRIEF_FILE_NAME),
  ];
  const states = files.map(async ({ absolutePath }) => {
    const facts = await stat(absolutePath).catch(() => undefined);
    return facts && [facts.ino, facts.size, facts.mtimeMs, facts.ctimeMs];
  });
  return JSON.stringify(await Promise.all(states));
}
