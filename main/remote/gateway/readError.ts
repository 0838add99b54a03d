import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { withoutQuotedMedia } from '../../../platform/agents';
import { maskSecrets } from '../../../platform/secrets';

const LONGEST_REASON = 500;

/** What a refused answer says, without secrets and pictures: "<fallback> (HTTP <status>): <reason>". */
export async function readError(response: Response, fallback: string): Promise<string> {
  const head = `${fallback} (HTTP ${response.status})`;
  const body = (await response.text().catch(() => '')).trim();
  const told = withoutQuotedMedia(body);
  console.warn(`[gateway] ${head}:`, maskSecrets(told).slice(0, 1000));
  const answer = tryParseJson(body);
  const message = isPlainObject(answer) ? textOf(answer.message) : undefined;
  const reason = refusalIn(answer) ?? (message === undefined ? told : withoutQuotedMedia(message));
  // A page comes from something on the way, and tells a user nothing.
  if (!reason || reason.startsWith('<')) return head;
  return `${head}: ${maskSecrets(reason).slice(0, LONGEST_REASON)}`;
}

/** The gateway's own words where an answer tells of an error. */
export function refusalIn(answer: unknown): string | undefined {
  const error = isPlainObject(answer) ? answer.error : undefined;
  const words = textOf(error) ?? (isPlainObject(error) ? textOf(error.message) : undefined);
  return words && withoutQuotedMedia(words);
}
