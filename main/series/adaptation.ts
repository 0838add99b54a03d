import { createHash } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import { messageOf } from '../../common/errors';
import { isPlainObject, parseJson } from '../../common/json';
import { toSlashes } from '../../common/paths';
import { isBegunDocument } from '../../common/pipeline';
import type { ProjectRecord } from '../../common/project';
import {
  type AdaptationDecision,
  type AdaptationDecisionReceipt,
  type EpisodeSummary,
  isBuiltBiblePage,
  isSeriesWorkspace,
  rebuildSeriesBible,
  reconcileEpisodeList,
  type ShortDramaProfile,
} from '../../common/series';
import {
  type AdaptationOverride,
  type AdaptationProposal,
  adaptationProposalSchema,
  applyAdaptationOverride,
  parseAdaptationProposal,
} from '../../common/series/adaptation';
import { resolveGenreLabel } from '../../common/series/playbooks';
import {
  copyFileAtomic,
  makeFolder,
  putBesideOthers,
  readRegularText,
  readTextIfThere,
  resolveInside,
  writeFileAtomic,
} from '../../platform/files';
import {
  getProjectDir,
  readJsonRecord,
  readProjectById,
  resolveInWorkspace,
  resolveSafePath,
  type WorkspaceFiles,
  withProjectLock,
  writeProjectJson,
  writeSeriesBible,
} from '../projects';
import { translateMain } from '../requests';
import { changeEpisodeFolders, episodeFolder } from './episodeFolders';

/** The researcher's proposal as research.md holds it now, with the hash that names it. */
export async function readAdaptationProposal(
  projectId: string,
): Promise<{ proposal: AdaptationProposal; proposalHash: string }> {
  const research = await readRegularText(resolveSafePath(projectId, 'research.md'));
  const proposal = parseAdaptationProposal(research);
  return { proposal, proposalHash: computeProposalHash(proposal) };
}

/** Whether something has been made in an episode beyond the given length of the series. */
export async function losesWork(projectId: string, episodeCount: number): Promise<boolean> {
  const { episodes = [] } = (await readProjectById(projectId)) ?? {};
  for (const episode of episodes.slice(episodeCount)) {
    const folder = episodeFolder(projectId, episode);
    if (folder && (await isBegun(folder))) return true;
  }
  return false;
}

async function isBegun(folder: string): Promise<boolean> {
  if ((await findBegunTexts(folder)).length > 0) return true;
  const { nodes } = (await readJsonRecord(join(folder, 'canvas.json'))) ?? {};
  if (Array.isArray(nodes) && nodes.length > 0) return true;
  return (await readdir(join(folder, 'assets')).catch(() => [])).length > 0;
}

/** The files beside an episode's canvas, and among its documents, in which somebody has written. */
async function findBegunTexts(folder: string): Promise<string[]> {
  const list = async (part: string) =>
    (await readdir(join(folder, part)).catch(() => [])).sort().map((name) => join(part, name));
  const begun: string[] = [];
  for (const name of [...(await list('')), ...(await list('assets/documents'))]) {
    // A link may lead anywhere.
    const file = /\.(md|txt)$/i.test(name) ? resolveInside(folder, name) : undefined;
    const text = file && (await readTextIfThere(file).catch(() => undefined));
    if (text !== undefined && isBegunDocument(text)) begun.push(name);
  }
  return begun;
}

/**
 * Copies what was written in episodes that go to the documents of the series, and answers where it lies: whichever
 * episodes are merged, the last ones go, and nobody has read them yet.
 */
async function keepTexts(projectId: string, dropped: readonly EpisodeSummary[]): Promise<string[]> {
  const project = getProjectDir(projectId);
  const kept: string[] = [];
  for (const episode of dropped) {
    const folder = episodeFolder(projectId, episode);
    for (const name of folder ? await findBegunTexts(folder) : []) {
      const documents = resolveInWorkspace(project, 'assets', 'documents');
      await makeFolder(documents);
      const copy = (target: string) => copyFileAtomic(join(folder!, name), target);
      const target = await putBesideOthers(documents, `${episode.id}-${basename(name)}`, copy);
      kept.push(toSlashes(relative(project, target)));
    }
  }
  return kept;
}

/** The same for the same values, however the block is laid out. */
export function computeProposalHash(proposal: AdaptationProposal): string {
  return createHash('sha256')
    .update(JSON.stringify(sortKeys(adaptationProposalSchema.parse(proposal))))
    .digest('hex');
}

function sortKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sortKeys);
  if (!isPlainObject(value)) return value;
  const entries = Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1));
  return Object.fromEntries(entries.map(([key, part]) => [key, sortKeys(part)]));
}

/**
 * Records the user's decision and, unless the settings stay, gives the series its new length and genre.
 * The hash is that of the proposal the user saw: one that has changed since is refused.
 * After a failure everything is as it was. Episodes beyond the new length are deleted with their workspaces.
 */
export function applyAdaptationDecision(
  projectId: string,
  decision: AdaptationDecision,
  expectedProposalHash: string,
  override: AdaptationOverride | undefined,
  files: WorkspaceFiles,
): Promise<{ project: ProjectRecord; proposal: AdaptationProposal; proposalHash: string }> {
  return withProjectLock(projectId, async () => {
    const { project, profile } = await readShortDrama(projectId);
    const { proposal: proposed, proposalHash } = await readAdaptationProposal(projectId);
    if (!profile.sourceMaterial)
      throw new Error('sourceMaterial metadata is required before adaptation confirm');
    if (proposalHash !== expectedProposalHash) {
      throw new Error(`stale proposalHash: expected ${expectedProposalHash}, got ${proposalHash}`);
    }
    const proposal = decision === 'apply_override' ? applyAdaptationOverride(proposed, override) : proposed;
    const now = new Date().toISOString();
    const receipt = { decision, proposalHash, decidedAt: now };
    if (decision === 'keep_existing') {
      const kept = withDecision(project, profile, receipt);
      await writeProjectJson(kept);
      return { project: kept, proposal, proposalHash };
    }
    return {
      project: await changeSeries(project, profile, receipt, proposal, files),
      proposal,
      proposalHash,
    };
  });
}

async function readShortDrama(
  projectId: string,
): Promise<{ project: ProjectRecord; profile: ShortDramaProfile }> {
  const project = await readProjectById(projectId);
  if (project?.projectType !== 'short-drama' || !isSeriesWorkspace(project)) {
    throw new Error('notShortDramaSeriesProject');
  }
  if (!project.shortDramaProfile) throw new Error('shortDramaProfileMissing');
  return { project, profile: project.shortDramaProfile };
}

function withDecision(
  project: ProjectRecord,
  profile: ShortDramaProfile,
  receipt: AdaptationDecisionReceipt,
): ProjectRecord {
  return {
    ...project,
    shortDramaProfile: { ...profile, adaptationDecision: receipt },
    updatedAt: receipt.decidedAt,
  };
}

async function changeSeries(
  project: ProjectRecord,
  profile: ShortDramaProfile,
  receipt: AdaptationDecisionReceipt,
  proposal: AdaptationProposal,
  files: WorkspaceFiles,
): Promise<ProjectRecord> {
  const now = receipt.decidedAt;
  const { genrePlaybookId } = proposal;
  const genre = resolveGenreLabel(genrePlaybookId, proposal.customGenre) ?? genrePlaybookId;
  const existing = project.episodes ?? [];
  const episodes = reconcileEpisodeList(existing, proposal.episodeCount, now);
  const settings = { episodeCount: episodes.length, genrePlaybookId, genre };
  const folder = getProjectDir(project.id);
  const file = resolveInWorkspace(folder, 'series-bible.json');
  const page = resolveInWorkspace(folder, 'series-bible.md');
  const previous = readBible(await readTextIfThere(file));
  const bible = rebuildSeriesBible(previous, episodes, genre, genrePlaybookId, profile.logline, now);

  const dropped = existing.slice(episodes.length);
  const texts = await keepTexts(project.id, dropped);
  const decision = { ...receipt, ...settings, ...(texts.length > 0 && { textsOfDroppedEpisodes: texts }) };
  const changed: ProjectRecord = {
    ...withDecision(project, { ...profile, ...settings }, decision),
    episodes,
    activeEpisodeId: (episodes.find(({ id }) => id === project.activeEpisodeId) ?? episodes[0])?.id,
  };
  const change = { added: episodes.slice(existing.length), dropped };
  await changeEpisodeFolders(project, change, { now, files }, async () => {
    // What the user or an agent has written there stays: the writer comes next, and brings it up to date.
    const words = (await readTextIfThere(page)) ?? '';
    const keepsPage = words.trim() !== '' && !isBuiltBiblePage(words, previous);
    await withTextsKept(keepsPage ? [file] : [file, page], async () => {
      await writeSeriesBible(folder, bible, { keepsPage });
      await writeProjectJson(changed);
    });
  }).catch(async (error) => {
    for (const text of texts) await rm(join(folder, text), { force: true }).catch(() => undefined);
    throw error;
  });
  return changed;
}

function readBible(text: string | undefined) {
  try {
    return text && parseJson(text);
  } catch (error) {
    throw new Error(translateMain('shortDrama.bible.unreadable', { reason: messageOf(error) }));
  }
}

/** When the work fails, the files hold again what they held before, or are gone as they were. */
async function withTextsKept(files: string[], work: () => Promise<void>): Promise<void> {
  const texts = await Promise.all(files.map(readTextIfThere));
  try {
    await work();
  } catch (error) {
    for (const [at, file] of files.entries()) {
      const text = texts[at];
      await (text === undefined ? rm(file, { force: true }) : writeFileAtomic(file, text)).catch(
        () => undefined,
      );
    }
    throw error;
  }
}
