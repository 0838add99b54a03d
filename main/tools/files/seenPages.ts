import { isSameHash } from '../proofs';

/** The newest ones: an agent writes soon after it has read. */
const MOST_PAGES = 200;
const seen = new Map<string, string>();

/** An agent at work in a run. */
interface Reader {
  runId: string;
  agent: { agentId: string };
}

const keyOf = ({ runId, agent }: Reader, file: string) => JSON.stringify([runId, agent.agentId, file]);

/** Remembers the page of a film as an agent has last read or written it, by its hash. */
export function keepSeenPage(context: Reader, file: string, hash: string | undefined): void {
  const key = keyOf(context, file);
  seen.delete(key);
  if (hash) seen.set(key, hash);
  const [oldest = ''] = seen.keys();
  if (seen.size > MOST_PAGES) seen.delete(oldest);
}

/** An agent that has changed a part of a page knows the whole of it, when it had seen the page as it was. */
export function keepOwnChange(context: Reader, file: string, before: string, after: string): void {
  const known = seen.get(keyOf(context, file));
  if (known && isSameHash(known, before)) keepSeenPage(context, file, after);
}

/**
 * Two editors may be at work, and the user himself: who writes a whole page would undo what came since he read it. An
 * agent that has read nothing begins the page anew.
 */
export function assertSeenPage(context: Reader, file: string, now: string | undefined): void {
  const known = seen.get(keyOf(context, file));
  if (!known || !now || isSameHash(known, now)) return;
  throw new Error('页面在你读取之后被改过，没有写入。请重新读取它，在新内容上做你的改动，再写入');
}
