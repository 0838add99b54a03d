/*
 * Adds and renames the episodes of a series. Both read the record inside the project's lock,
 * refuse bad input before anything is written, and answer the changed copy they have stored. For a
 * new episode changeEpisodeFolders decides when the record is saved; a rename writes the
 * workspace's file first and the record last.
 */
import type { ProjectRecord } from '../../common/project';
import {
  buildEpisodeRecord,
  buildEpisodeSummary,
  type EpisodeSummary,
  MAX_EPISODES,
  nextEpisodeNumber,
} from '../../common/series';
import { writeJsonAtomic } from '../../platform/files';
import {
  readJsonRecord,
  resolveInWorkspace,
  type WorkspaceFiles,
  withProjectLock,
  writeProjectJson,
} from '../projects';
import { changeEpisodeFolders, episodeFolder } from './episodeFolders';
import { requireSeriesProject } from './requireSeriesProject';

interface ChangedEpisode {
  episode: EpisodeSummary;
  project: ProjectRecord;
}

/** Adds an episode at the end and makes it the active one. */
export function addSeriesEpisode(
  projectId: string,
  wantedTitle: string,
  wantedLogline: string | undefined,
  files: WorkspaceFiles,
): Promise<ChangedEpisode> {
  return withProjectLock(projectId, async () => {
    const project = await requireSeriesProject(projectId);
    const title = requireTitle(wantedTitle);
    const { episodes = [], shortDramaProfile } = project;
    if (episodes.length >= MAX_EPISODES) throw new Error('episodeLimitReached');

    const now = new Date().toISOString();
    const logline = wantedLogline?.trim();
    // A blank logline trims to an empty string, and spreading that adds no field.
    const episode: EpisodeSummary = {
      ...buildEpisodeSummary(nextEpisodeNumber(episodes), 'generic', title, now),
      ...(logline && { logline }),
    };
    const changed: ProjectRecord = {
      ...project,
      episodes: [...episodes, episode],
      activeEpisodeId: episode.id,
      updatedAt: now,
      ...(shortDramaProfile && {
        shortDramaProfile: { ...shortDramaProfile, episodeCount: episodes.length + 1 },
      }),
    };
    // Gets the old record, not `changed`: leftovers are judged by what is stored. Were the new
    // episode listed already, a marked leftover in its place would lose its mark and be set aside
    // instead of deleted.
    await changeEpisodeFolders(project, { added: [episode] }, { now, files }, () =>
      writeProjectJson(changed),
    );
    return { episode, project: changed };
  });
}

/** The workspace keeps its name, and the series bible its own titles. */
export function renameSeriesEpisode(
  projectId: string,
  episodeId: string,
  wantedTitle: string,
): Promise<ChangedEpisode> {
  return withProjectLock(projectId, async () => {
    const project = await requireSeriesProject(projectId);
    const title = requireTitle(wantedTitle);
    const old = project.episodes?.find(({ id }) => id === episodeId);
    if (!old) throw new Error('episodeNotFound');

    const now = new Date().toISOString();
    const episode = { ...old, title, updatedAt: now };
    // Before the record, so that a failure here leaves the listed title as it was.
    await renameInWorkspace(project.id, episode, now);
    const changed: ProjectRecord = {
      ...project,
      episodes: project.episodes?.map((other) => (other === old ? episode : other)),
      updatedAt: now,
    };
    await writeProjectJson(changed);
    return { episode, project: changed };
  });
}

async function renameInWorkspace(projectId: string, episode: EpisodeSummary, now: string): Promise<void> {
  const folder = episodeFolder(projectId, episode);
  // The record names a folder outside the project's episodes: only the list gets the new title.
  if (!folder) return;
  const file = resolveInWorkspace(folder, 'episode.json');
  const stored = await readJsonRecord(file);
  // Spreading the stored record first keeps fields that others have put there.
  const record = stored
    ? { ...stored, title: episode.title, updatedAt: now }
    : buildEpisodeRecord(episode, now);
  await writeJsonAtomic(file, record);
}

/**
 * Missing and blank titles are refused alike.
 */
function requireTitle(title?: string): string {
  const trimmed = title?.trim();
  if (!trimmed) throw new Error('titleRequired');
  return trimmed;
}
