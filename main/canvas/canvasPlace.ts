import { relative } from 'node:path';
import { type CanvasEnvelope, type CanvasRuleContext, normalizeCanvasDocument } from '../../common/canvas';
import { baseNameOf, toSlashes } from '../../common/paths';
import { isSeriesWorkspace, resolveRoutableEpisodeId } from '../../common/series';
import { DEFAULT_TTS_VOICES } from '../../common/settings';
import { episodeIdFromPath } from '../../common/storyboard';
import type { RequestContext } from '../../platform/agents';
import { writeJsonAtomic } from '../../platform/files';
import {
  getProjectDir,
  readProjectById,
  readProjectTypeAndAspectRatio,
  resolveCanvasPath,
} from '../projects';
import { getAllowedVoiceIds } from '../settings';

export interface CanvasPlace {
  path: string;
  /** Relative to the project folder, with forward slashes. */
  relativePath: string;
  /** Set when the canvas belongs to an episode. */
  episodeId?: string;
}

/** Where the canvas of a project lies, or that of an episode; throws for an episode that a series does not have. */
export async function locateCanvas(projectId: string, episodeId?: string): Promise<CanvasPlace> {
  const path = await resolveCanvasPath(projectId, episodeId);
  const relativePath = toSlashes(relative(getProjectDir(projectId), path));
  return { path, relativePath, episodeId: episodeIdFromPath(relativePath) };
}

/** Whether a path that a model names means a canvas; which one, only the request context says. */
export function isCanvasPath(path: string): boolean {
  return baseNameOf(path).toLowerCase() === 'canvas.json';
}

/** Ties a run on a series to the episode that is being worked on; its tools write into that one's canvas. */
export async function applyEpisodeScopedRequestContext(
  requestContext: RequestContext,
  projectId: string,
): Promise<void> {
  const project = await readProjectById(projectId);
  const episodeId = project && isSeriesWorkspace(project) ? resolveRoutableEpisodeId(project) : undefined;
  if (episodeId) requestContext.set('episodeId', episodeId);
}

/** What the canvas rules need to know about a project. */
export async function loadCanvasRuleContext(projectId: string): Promise<CanvasRuleContext> {
  const voices = getAllowedVoiceIds();
  return {
    ...(await readProjectTypeAndAspectRatio(projectId)),
    allowedVoiceIds: voices.length > 0 ? voices : DEFAULT_TTS_VOICES.map(({ id }) => id),
  };
}

/** Writes a canvas in normal form and gives back what was written. */
export async function saveCanvas(path: string, canvas: CanvasEnvelope, context: CanvasRuleContext) {
  const normalized = normalizeCanvasDocument(canvas, context);
  await writeJsonAtomic(path, normalized);
  return normalized;
}
