/*
 * Turns the stored arguments of a music task into the order for the gateway. The shared handler
 * calls `order` and does the rest of the work.
 */
import { serializeAiMusicRequest } from '../../../common/generation';
import { textOf } from '../../../common/json';
import { gatewayTaskHandler, soundExtensionOf } from '../gateway/gatewayTaskHandler';
import { musicModelFor } from '../modelFor';

/** Has a song made from its fields. */
export const generateAiMusicHandler = gatewayTaskHandler({
  type: 'generate-ai-music',
  name: 'AI music',
  medium: 'audio',
  extensionOf: soundExtensionOf,
  async order(args) {
    // Found first, because the model is named both inside the serialized prompt and beside it.
    const model = await musicModelFor(args.model);
    // Converted once, so that the prompt and the body give the same length.
    const duration = Number(args.duration);
    const prompt = serializeAiMusicRequest({
      model,
      duration,
      bpm: Number(args.bpm),
      timesignature: String(args.timesignature),
      language: args.language,
      caption: args.caption,
      lyrics: args.lyrics,
      tags: args.tags,
      negativePrompt: textOf(args.negativePrompt),
      seed: typeof args.seed === 'number' ? args.seed : undefined,
    });
    return { model, body: { prompt, duration } };
  },
});
