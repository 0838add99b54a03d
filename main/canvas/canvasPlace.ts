import { type CanvasEnvelope, type CanvasRuleContext, normalizeCanvasDocument } from '../../common/canvas';
import { baseNameOf } from '../../common/paths';
import { episodeOf, placeAtWork } from '../../common/project';
import { DEFAULT_TTS_VOICES } from '../../common/settings';
import type { RequestContext } from '../../platform/agents';
import { writeJsonAtomic } from '../../platform/files';
import { readProjectById, readProjectTypeAndAspectRatio } from '../projects';
import { getAllowedVoiceIds } from '../settings';

/** Whether a path that a model names means a canvas; which one, only the request context says. */
export function isCanvasPath(path: string): boolean {
  return baseNameOf(path).toLowerCase() === 'canvas.json';
}

/** Ties a run on a series to an episode, that at work unless one is named; its tools write into that one's canvas. */
export async function applyEpisodeScopedRequestContext(
  requestContext: RequestContext,
  projectId: string,
  wanted?: string,
): Promise<void> {
  const project = await readProjectById(projectId);
  const episodeId = project && episodeOf(placeAtWork(project, wanted));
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
