import { jsonrepair } from 'jsonrepair';
import { type AiMusicDraft, sanitizeAiMusicDraft } from './aiMusic';

/**
 * The song in a model's answer, as far as it has come: in a code fence or not, with words around it or not. Nothing
 * while there is none.
 */
export function readAiMusicDraft(answer: string): AiMusicDraft | undefined {
  const start = answer.indexOf('{');
  if (start < 0) return undefined;
  const end = answer.lastIndexOf('}') + 1;
  try {
    return sanitizeAiMusicDraft(JSON.parse(jsonrepair(answer.slice(start, end > start ? end : undefined))));
  } catch {
    return undefined;
  }
}
