import type { AskOf } from '../../../bridge';
import { nodeKey } from '../../../common/project';
import { type EnqueueAnswer, type EnqueueOptions, enqueueForNode } from '../../tasks';
import { placeArgs } from '../placeArgs';

/** A song as the canvas describes it. Its order checks the musical fields. */
type MusicRequest = AskOf<'ai-music:generate'>;

const aiMusicInFlight = new Map<string, Promise<EnqueueAnswer>>();

/** Requests for the same node that come while the first is still being stored share its task, and its answer. */
export function enqueueAiMusicTaskOnce(
  request: MusicRequest,
  options?: EnqueueOptions,
): Promise<EnqueueAnswer> {
  const key = nodeKey(request);
  const pending =
    aiMusicInFlight.get(key) ??
    enqueueCanvasMusicTask(request, options).finally(() => aiMusicInFlight.delete(key));
  aiMusicInFlight.set(key, pending);
  return pending;
}

async function enqueueCanvasMusicTask(
  request: MusicRequest,
  options?: EnqueueOptions,
): Promise<EnqueueAnswer> {
  const refuse = (error: string): EnqueueAnswer => ({ success: false, error });
  if (!request.nodeId?.trim()) return refuse('nodeId is required');
  if (!request.projectId?.trim()) return refuse('projectId is required');
  const makeArgs = () => ({
    model: request.model,
    duration: request.duration,
    bpm: request.bpm,
    timesignature: request.timesignature,
    language: request.language,
    caption: request.caption,
    lyrics: request.lyrics,
    tags: Array.isArray(request.tags) ? request.tags : [],
    negativePrompt: request.negativePrompt,
    seed: request.seed,
    ...placeArgs('generate-ai-music', request),
  });
  return enqueueForNode('generate-ai-music', request, makeArgs, options);
}
