import type { CanvasNodeData } from './data';

/** What a kind cannot be made without, each with the text under "canvas." that asks for it. */
type Need = readonly [given: string | null | undefined, key: string];

const NEEDS = {
  aiImage: ({ prompt }) => [[prompt, 'aiImage.emptyPrompt']],
  aiText: ({ prompt }) => [[prompt, 'aiText.emptyPrompt']],
  aiAudio: (data) => [[wordsToSpeak(data), 'aiAudio.emptyPrompt']],
  aiSfx: ({ prompt }) => [[prompt, 'aiText.emptyPrompt']],
  aiVoiceClone: ({ prompt, sourceAudioPath }) => [
    [prompt, 'aiAudio.emptyPrompt'],
    [sourceAudioPath, 'aiVoiceClone.noReference'],
  ],
  aiVideo: ({ prompt, sourceImageUrls }) => [
    [prompt, 'aiVideo.emptyPrompt'],
    [sourceImageUrls.join(''), 'aiVideo.needReferenceImage'],
  ],
  aiVideoUpscale: ({ sourceVideoUrl }) => [[sourceVideoUrl, 'aiVideoUpscale.noSourceVideo']],
  digitalHuman: ({ sourceImageUrl, sourceAudioPath }) => [
    [sourceImageUrl, 'digitalHuman.noImage'],
    [sourceAudioPath, 'digitalHuman.noAudio'],
  ],
} satisfies { [Kind in keyof CanvasNodeData]?: (data: CanvasNodeData[Kind]) => readonly Need[] };

type KindWithNeeds = keyof typeof NEEDS;

/**
 * What a node still lacks, as the key of the text that says so; nothing when it can be made. Its panel, its order and
 * "generate all" ask here. Kinds that are not listed have rules of their own, beside what they order.
 */
export function missingInput<Kind extends KindWithNeeds>(
  kind: Kind,
  data: CanvasNodeData[Kind],
): string | undefined {
  const needs = NEEDS[kind] as (data: CanvasNodeData[Kind]) => readonly Need[];
  return needs(data).find(([given]) => !given?.trim())?.[1];
}

/** Agents write `text`. */
export function wordsToSpeak({ prompt, text }: Pick<CanvasNodeData['aiAudio'], 'prompt' | 'text'>): string {
  return prompt.trim() ? prompt : text;
}
