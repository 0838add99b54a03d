import type { QuorvelStudioNodeData } from '../../canvas/nodes/data';
import { QUORVEL_MODES, type QuorvelStudioMode } from './modes';

// A model can rewrite the prompt of a studio node. `promptBeforeEnhance` keeps the user's own text from then until
// the prompt is edited by hand or put back.

type Prompts = Pick<QuorvelStudioNodeData, 'prompt' | 'promptBeforeEnhance'>;
type Media = Pick<QuorvelStudioNodeData, 'source' | 'images'>;

/** What a rewrite starts from: always the user's own text. Nothing is rewritten when it is empty. */
export function quorvelEnhanceBaseline({ prompt, promptBeforeEnhance }: Prompts): string {
  return promptBeforeEnhance?.trim() || prompt.trim();
}

export function applyEnhancedPrompt(options: {
  previous: Prompts;
  baseline: string;
  enhanced: string;
}): Required<Prompts> {
  const { promptBeforeEnhance } = options.previous;
  return {
    prompt: options.enhanced,
    promptBeforeEnhance: promptBeforeEnhance?.trim() ? promptBeforeEnhance : options.baseline,
  };
}

/** A prompt that was changed by hand is the user's own. */
export function markPromptEdited(prompt: string): Prompts {
  return { prompt, promptBeforeEnhance: undefined };
}

export function restorePromptBeforeEnhance({ promptBeforeEnhance }: Prompts): Partial<Prompts> {
  const own = promptBeforeEnhance?.trim();
  return own ? markPromptEdited(own) : {};
}

/** Whether there is anything to show the model that rewrites. */
export function hasEnhanceMedia(mode: QuorvelStudioMode, { source, images }: Media): boolean {
  const { sourceFrames, images: showsImages } = QUORVEL_MODES[mode].enhanceShows;
  return Boolean(
    (sourceFrames && source?.assetUrl) || (showsImages && images.some((slot) => slot?.assetUrl)),
  );
}

/** Whether the user should hear that media the mode would show are missing. */
export function lacksEnhanceMedia(mode: QuorvelStudioMode, { source, images }: Media): boolean {
  const { sourceFrames, images: showsImages } = QUORVEL_MODES[mode].enhanceShows;
  return Boolean(
    (sourceFrames && !source?.assetUrl) || (showsImages && !images.some((slot) => slot?.assetUrl)),
  );
}

export function canEnhanceQuorvelPrompt(options: {
  prompt: string;
  mode: QuorvelStudioMode;
  data: Media & Pick<QuorvelStudioNodeData, 'enhanceModel'>;
  visionModel?: string;
  chatModel?: string;
}): boolean {
  const { prompt, mode, data, visionModel, chatModel } = options;
  if (!prompt.trim()) return false;
  if (data.enhanceModel?.trim() || visionModel?.trim()) return true;
  return !hasEnhanceMedia(mode, data) && Boolean(chatModel?.trim());
}

/** The one rewrite that runs for each node. */
export type RunningEnhancements = Readonly<Record<string, { clientRequestId: string }>>;
interface EnhanceRequest {
  loadingByNodeId: RunningEnhancements;
  nodeId: string;
  clientRequestId: string;
}

/** An answer to an earlier request is dropped. */
export function isLatestEnhanceRequest({
  loadingByNodeId,
  nodeId,
  clientRequestId,
}: EnhanceRequest): boolean {
  return loadingByNodeId[nodeId]?.clientRequestId === clientRequestId;
}

export function clearEnhanceRequest(request: EnhanceRequest): RunningEnhancements {
  const { loadingByNodeId, nodeId } = request;
  return isLatestEnhanceRequest(request) ? withoutKeys(loadingByNodeId, [nodeId]) : loadingByNodeId;
}

export function withoutKeys<Value>(
  map: Readonly<Record<string, Value>>,
  keys: readonly string[],
): Record<string, Value> {
  return Object.fromEntries(Object.entries(map).filter(([key]) => !keys.includes(key)));
}
