import {
  type CanvasEnvelope,
  type CanvasRuleContext,
  collectCanvasNodes,
  normalizeCanvasDocument,
} from '../../common/canvas';
import { textOf } from '../../common/json';
import { baseNameOf } from '../../common/paths';
import { episodeOf, placeAtWork } from '../../common/project';
import { DEFAULT_TTS_VOICES } from '../../common/settings';
import type { RequestContext } from '../../platform/agents';
import { writeJsonAtomic } from '../../platform/files';
import { readProjectById, readProjectTypeAndAspectRatio } from '../projects';
import { getAllowedVoiceIds, getStoredVoiceIds } from '../settings';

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

/**
 * The same for a canvas that is written anew as a whole: where any voice may stay, its nodes keep theirs. With another one
 * finished speech would be paid for again.
 */
export function withStoredVoices(
  context: CanvasRuleContext,
  stored: CanvasEnvelope | undefined,
): CanvasRuleContext {
  if (!stored || getStoredVoiceIds().length > 0) return context;
  const kept = collectCanvasNodes(stored.nodes).flatMap(({ data }) => textOf(data?.voice)?.trim() || []);
  return { ...context, allowedVoiceIds: [...(context.allowedVoiceIds ?? []), ...kept] };
}

/** Writes a canvas in normal form and gives back what was written. */
export async function saveCanvas(path: string, canvas: CanvasEnvelope, context: CanvasRuleContext) {
  const normalized = normalizeCanvasDocument(canvas, context);
  await writeJsonAtomic(path, normalized);
  return normalized;
}
