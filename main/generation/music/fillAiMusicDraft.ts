/*
 * Streams a chat model's answer to the caller and reads a song draft from it once it is complete.
 * The text that `onText` hears is unchecked; only the returned draft has been read as a song.
 */
import type { AiMusicDraft } from '../../../common/generation';
import { readAiMusicDraft } from '../../../common/generation/music/readAiMusicDraft';
import { NewApiService, NonsenseAnswer } from '../../remote';
import { withGateway } from '../gateway/openGateway';
import { findModelFor } from '../modelFor';
import { AI_MUSIC_FILL_SYSTEM_PROMPT, buildAiMusicFillUserMessage } from './aiMusicFillMessages';

/** Has a model write the fields of a song from a sentence; `onText` hears its whole answer as it grows. */
export async function fillAiMusicDraft(ask: {
  prompt: string;
  current?: Record<string, unknown>;
  chatModel?: string;
  onText(text: string): void;
}): Promise<AiMusicDraft> {
  const model = await findModelFor('chatModel', ask.chatModel);
  // Thrown before the gateway is opened, so nothing is sent without a model.
  if (!model) throw new Error('No chat model configured for AI music fill');
  const answer = await withGateway(({ baseUrl, apiKey }) =>
    new NewApiService(baseUrl, apiKey).completeChat(
      AI_MUSIC_FILL_SYSTEM_PROMPT,
      buildAiMusicFillUserMessage(ask),
      model,
      undefined,
      (_piece, text) => ask.onText(text),
    ),
  );
  // An answer without a readable song fails here, even though its text was already streamed.
  const draft = readAiMusicDraft(answer);
  if (!draft) throw new NonsenseAnswer('The answer holds no song');
  return draft;
}
