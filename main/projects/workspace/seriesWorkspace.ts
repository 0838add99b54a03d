import { join } from 'node:path';
import {
  buildEpisodeRecord,
  type EpisodeSummary,
  renderSeriesBibleMarkdown,
  type SeriesBible,
} from '../../../common/series';
import type { AspectRatio } from '../../../common/visualSpec';
import { makeFolder, writeFileAtomic, writeJsonAtomic } from '../../../platform/files';
import { buildNarrator } from './firstNames';
import type { WorkspaceFiles } from './WorkspaceFiles';

/** The folders every series root has. */
export async function seedSeriesRootFilesystem(projectFolder: string): Promise<void> {
  const folders = ['characters', 'locations', 'assets/anchors/characters', 'assets/anchors/locations'];
  for (const folder of folders) await makeFolder(join(projectFolder, folder));
}

export async function seedShortDramaNarrator(
  projectFolder: string,
  topic: string,
  now: string,
): Promise<void> {
  await makeFolder(join(projectFolder, 'assets/audio/characters'));
  const narrator = buildNarrator(topic, now);
  await writeJsonAtomic(join(projectFolder, 'characters', `${narrator.id}.json`), narrator);
}

/** The bible as data, and beside it for people, unless their page has words of its own. */
export async function writeSeriesBible(
  projectFolder: string,
  bible: SeriesBible,
  { keepsPage = false } = {},
): Promise<void> {
  await writeJsonAtomic(join(projectFolder, 'series-bible.json'), bible);
  if (keepsPage) return;
  await writeFileAtomic(join(projectFolder, 'series-bible.md'), renderSeriesBibleMarkdown(bible));
}

/**
 * Writes the whole workspace of an episode into a folder, which may be a staging one.
 * episode.json comes last; whoever calls cleans up after a failure.
 */
export async function scaffoldEpisodeWorkspace(
  episodeDir: string,
  episode: EpisodeSummary,
  aspectRatio: AspectRatio,
  now: string,
  files: WorkspaceFiles,
): Promise<void> {
  for (const name of ['assets', 'exports']) await makeFolder(join(episodeDir, name));
  await files.writeComposition(episodeDir, { aspectRatio });
  await files.writeFonts(episodeDir);
  const { title } = episode;
  await writeJsonAtomic(join(episodeDir, 'canvas.json'), { nodes: [], edges: [] });
  await writeFileAtomic(join(episodeDir, 'script.md'), `# ${title}\n\n`);
  await writeFileAtomic(join(episodeDir, 'storyboard.md'), `# Storyboard — ${title}\n\n`);
  await writeFileAtomic(join(episodeDir, 'assets-prompts.md'), `# Assets Prompts — ${title}\n\n`);
  await writeJsonAtomic(join(episodeDir, 'episode.json'), buildEpisodeRecord(episode, now));
}
