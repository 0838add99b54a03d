import { isMereHeading } from '../../../common/markdown';
import { readRegularFile } from '../../../platform/files';
import { textOfBytes } from '../../projects';
import { hashFileIfExists, isSameHash, sha256Of } from '../proofs';
import { keepNewest } from './keepNewest';
import { showStandingText } from './showStandingText';

/** The newest ones: an agent writes soon after it has read. */
const MOST_PAGES = 200;

interface Seen {
  hash: string;
  /** Read to its end; a long text comes in parts. */
  isWhole: boolean;
}
const seen = new Map<string, Seen>();

/** An agent at work in a run. */
interface Reader {
  runId: string;
  agent: { agentId: string };
}

const keyOf = ({ runId, agent }: Reader, file: string) => JSON.stringify([runId, agent.agentId, file]);

/** Remembers the page of a film, or another text, as an agent has last read or written it, by its hash. */
export function keepSeenPage(
  context: Reader,
  file: string,
  hash: string | undefined,
  { isWhole = true } = {},
): void {
  const key = keyOf(context, file);
  const known = seen.get(key);
  if (!hash) {
    seen.delete(key);
    return;
  }
  const isKnown = isWhole || (known?.isWhole === true && known.hash === hash);
  keepNewest(seen, key, { hash, isWhole: isKnown }, MOST_PAGES);
}

/** An agent that has changed a part of a page knows the whole of it, when it had seen the page as it was. */
export function keepOwnChange(context: Reader, file: string, before: string, after: string): void {
  const known = seen.get(keyOf(context, file));
  if (known && isSameHash(known.hash, before)) keepSeenPage(context, file, after, known);
}

/**
 * For who replaces a whole text. Two may be at work on it, and the user himself: what came since one has read it would be
 * undone. An agent that has read nothing begins the page of a film anew. In a Markdown text are people's own words, which
 * nobody replaces unread; the refusal shows them.
 */
export async function assertSeenPage(context: Reader, file: string): Promise<void> {
  const known = seen.get(keyOf(context, file));
  if (!/\.md$/i.test(file)) {
    const now = known && (await hashFileIfExists(file));
    if (!now || isSameHash(known.hash, now)) return;
    throw new Error('页面在你读取之后被改过，没有写入。请重新读取它，在新内容上做你的改动，再写入');
  }
  const now = await hashFileIfExists(file);
  if (!now || (known?.isWhole && isSameHash(known.hash, now))) return;
  const bytes = await readRegularFile(file);
  const text = textOfBytes(bytes);
  if (isMereHeading(text)) return;
  const { isWhole, words } = showStandingText(text);
  keepSeenPage(context, file, sha256Of(bytes), { isWhole });
  throw new Error(`这个文件里已有内容，没有写入。${words}`);
}
