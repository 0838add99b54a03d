import { keepNewest } from './keepNewest';

/** What an execution has last sent of a document, whole or not. */
export interface PlanDraft {
  content: string;
  /** The file that it is to replace, or has become. */
  sha256: string | undefined;
  /** Its agent has said that other parts follow: the file is as it was. */
  isOpen?: boolean;
  /** Shots that would go with it, as its agent has heard. */
  lostShots?: readonly string[];
}

/** The newest ones, by execution and file. */
const drafts = new Map<string, PlanDraft>();
const MOST_DRAFTS = 20;

const keyOf = (planExecutionId: string, absolutePath: string) => `${planExecutionId}:${absolutePath}`;

export function findPlanDraft(planExecutionId: string, absolutePath: string): PlanDraft | undefined {
  return drafts.get(keyOf(planExecutionId, absolutePath));
}

export function keepPlanDraft(planExecutionId: string, absolutePath: string, draft: PlanDraft): void {
  keepNewest(drafts, keyOf(planExecutionId, absolutePath), draft, MOST_DRAFTS);
}

/** What was left open has no end: who begins anew owes none of it. */
export function dropOpenDraft(planExecutionId: string, absolutePath: string): void {
  const key = keyOf(planExecutionId, absolutePath);
  if (drafts.get(key)?.isOpen) drafts.delete(key);
}
