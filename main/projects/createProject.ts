/*
 * Turns a request into a project folder on disk and answers with its record. The record and the
 * text of topic.md are first built in memory, then the files are written step by step. The visual
 * spec comes before the compositions, because the aspect ratio it settles on goes into each of
 * them and into the record. From there a series gets its root files and a workspace for each
 * episode, and any other project gets one composition in its root. An error on the way removes the
 * folder and is passed on.
 */
import { randomUUID } from 'node:crypto';
import { copyFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { parseVudeziBrief, VUDEZI_BRIEF_FILE_NAME, VUDEZI_REPORT_FILE_NAME } from '../../common/breakdown';
import type { CreateProjectRequest } from '../../common/createProject';
import { countCodePoints } from '../../common/createProject';
import type { ProjectRecord } from '../../common/project';
import { buildSeriesBible, isSeriesWorkspace, type ShortDramaSourceMaterial } from '../../common/series';
import { getGenrePlaybook } from '../../common/series/playbooks';
import { normalizeAspectRatio, type VisualSpec } from '../../common/visualSpec';
import { makeFolder, writeFileAtomic, writeJsonAtomic } from '../../platform/files';
import { buildNewProjectRecord, REFERENCE_VIDEO_PATH, slugifyProjectName } from './newProject';
import { getProjectDir } from './record/projectPaths';
import { writeProjectJson } from './record/projectRecord';
import { importFromVudeziBrief, seedVisualSpec } from './visualSpec/visualSpecStore';
import {
  scaffoldEpisodeWorkspace,
  seedSeriesRootFilesystem,
  seedShortDramaNarrator,
  writeSeriesBible,
} from './workspace/seriesWorkspace';
import type { WorkspaceFiles } from './workspace/WorkspaceFiles';

/**
 * The reference video is copied into one of these, and `copyFile` makes no folders, so they must
 * be there first.
 */
const FOLDERS = ['assets/images', 'assets/audio', 'assets/videos', 'assets/documents', 'exports', 'temp'];
/** The text of the novel or screenplay a short drama is made from; the agents read it here. */
const SOURCE_MATERIAL_FILE = 'source-material.txt';

/** Makes the whole folder of a new project, or leaves nothing behind. project.json comes last. */
export async function createProject(
  request: CreateProjectRequest,
  files: WorkspaceFiles,
): Promise<ProjectRecord> {
  // A fresh id names the folder, so two projects on the same topic don't meet, and the cleanup
  // below removes nothing but what this call made.
  const id = randomUUID();
  const folder = getProjectDir(id);
  const now = new Date().toISOString();
  // `||` rather than `??`: an empty slug also gives way to the topic.
  const slug = slugifyProjectName(request.slug || request.topic);
  // Outside the `try`: if this throws, there is no folder yet to remove.
  const { project, topicMd } = buildNewProjectRecord({ id, slug, now, request });

  try {
    for (const name of FOLDERS) await makeFolder(join(folder, name));
    await files.writeFonts(folder);
    await writeFileAtomic(join(folder, 'topic.md'), topicMd);
    const { aspectRatio } = await makeVisualSpec(project, request);
    const sourceMaterial = await keepSourceMaterial(folder, request);
    // This changes the record in memory only; it reaches the disk with `writeProjectJson` at the
    // end.
    if (sourceMaterial && project.shortDramaProfile)
      project.shortDramaProfile.sourceMaterial = sourceMaterial;

    if (isSeriesWorkspace(project)) {
      await seedSeriesRootFilesystem(folder);
      if (project.shortDramaProfile) await seedShortDrama(folder, project, request, now);
      for (const episode of project.episodes ?? []) {
        await scaffoldEpisodeWorkspace(join(folder, episode.workspacePath), episode, aspectRatio, now, files);
      }
    } else {
      await files.writeComposition(folder, { aspectRatio });
    }
    // The ratio the spec ended up with, which may differ from the request: a replication takes it
    // from the brief.
    const finished = { ...project, visualSpecAspectRatio: aspectRatio };
    await writeProjectJson(finished);
    return finished;
  } catch (error) {
    // A cleanup that fails is passed over, so that the caller hears of the error that stopped the
    // creation.
    await rm(folder, { recursive: true, force: true }).catch(() => undefined);
    throw error;
  }
}

/**
 * Picks the source of the look by project type. With `aspectRatio` 9:16 and `tvcAspectRatio` 1:1,
 * a TVC gets 1:1, while a short drama reads only the former.
 */
async function makeVisualSpec(project: ProjectRecord, request: CreateProjectRequest): Promise<VisualSpec> {
  const { id, projectType, tvcTone } = project;
  if (projectType === 'viral-replicate') return takeOverBreakdown(id, request);
  if (projectType === 'short-drama') {
    const playbook = getGenrePlaybook(project.shortDramaProfile?.genrePlaybookId ?? '');
    // Without a usable ratio in the request the genre decides, so a ratio is passed on either way
    // and the source is "wizard".
    const aspectRatio = normalizeAspectRatio(request.aspectRatio) ?? playbook.aspect_ratio_default;
    return seedVisualSpec(id, { projectType, aspectRatio, source: 'wizard' });
  }
  const aspectRatio = normalizeAspectRatio(
    projectType === 'tvc' ? request.tvcAspectRatio : request.aspectRatio,
  );
  // With no usable ratio the choice is left to `seedVisualSpec`, and the source says that nobody
  // made it.
  return seedVisualSpec(id, {
    projectType,
    aspectRatio,
    tvcTone,
    source: aspectRatio ? 'wizard' : 'default',
  });
}

/** A replication starts from the reference's breakdown: its brief, its report, its look and perhaps the video. */
async function takeOverBreakdown(projectId: string, request: CreateProjectRequest): Promise<VisualSpec> {
  const { vudeziBrief, vudeziReportMarkdown, referenceVideoPath } = request;
  // Trimmed before the check, so a report of nothing but blanks counts as missing.
  const report = vudeziReportMarkdown?.trim();
  if (!vudeziBrief) throw new Error('vudeziBrief is required for viral-replicate projects');
  if (!report) throw new Error('vudeziReportMarkdown is required for viral-replicate projects');
  const folder = getProjectDir(projectId);
  // The parsed brief, not the one in the request, is both stored and imported, so the file and the
  // visual spec agree.
  const brief = parseVudeziBrief(vudeziBrief);
  await writeJsonAtomic(join(folder, VUDEZI_BRIEF_FILE_NAME), brief);
  await writeFileAtomic(join(folder, VUDEZI_REPORT_FILE_NAME), `${report}\n`);
  if (referenceVideoPath) await copyFile(referenceVideoPath, join(folder, REFERENCE_VIDEO_PATH));
  return importFromVudeziBrief(projectId, brief);
}

/**
 * Answers nothing for other project types and for a text of only blanks; then no file is written.
 * Otherwise the text is stored as it came, since only the check trims it.
 */
async function keepSourceMaterial(
  folder: string,
  { projectType, sourceMaterial }: CreateProjectRequest,
): Promise<ShortDramaSourceMaterial | undefined> {
  if (projectType !== 'short-drama' || !sourceMaterial?.content.trim()) return undefined;
  const { kind, fileName, content } = sourceMaterial;
  await writeFileAtomic(join(folder, SOURCE_MATERIAL_FILE), content);
  // The path is relative to the project's folder. The count is in code points: "从前😀" is 3, where
  // `length` would say 4.
  return { kind, fileName, relativePath: SOURCE_MATERIAL_FILE, charCount: countCodePoints(content) };
}

/**
 * Only for a project with a `shortDramaProfile`, which the caller has checked; the `!` below
 * relies on it.
 */
async function seedShortDrama(
  folder: string,
  project: ProjectRecord,
  request: CreateProjectRequest,
  now: string,
): Promise<void> {
  await seedShortDramaNarrator(folder, request.topic, now);
  const { genrePlaybookId, genre } = project.shortDramaProfile!;
  // The logline comes first, then the description, then the topic. The trimming is for the bible
  // alone; the profile keeps what was typed.
  const logline = request.shortDramaLogline?.trim() ?? request.description?.trim() ?? request.topic;
  const bible = buildSeriesBible(logline, genrePlaybookId, genre, project.episodes ?? [], now);
  await writeSeriesBible(folder, bible);
}
