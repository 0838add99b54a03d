import { type CanvasEnvelope, type CanvasRuleContext, normalizeCanvasDocument } from './CanvasDocument';
import { type BrokenShotChain, findBrokenShotChains } from './shotVideoChain';
import { type CanvasValidationIssue, validateCanvasDocument } from './validateCanvasDocument';

/**
 * What a change makes worse: the findings in `after` that `before` did not have. Nodes that wait to be finished
 * block no work elsewhere on the canvas.
 */
export function findAddedIssues(
  before: CanvasEnvelope,
  after: CanvasEnvelope,
  context: CanvasRuleContext,
): CanvasValidationIssue[] {
  const known = new Map<string, number>();
  let hasExample = false;
  for (const { key } of listIssues(before, context)) known.set(key, (known.get(key) ?? 0) + 1);
  return listIssues(after, context).flatMap(({ key, issue, link }) => {
    const left = known.get(key) ?? 0;
    known.set(key, left - 1);
    if (left > 0) return [];
    if (!link || hasExample) return [issue];
    // The others are alike.
    hasExample = true;
    return [{ ...issue, suggestion: `${issue.suggestion}; e.g. the edge ${JSON.stringify(link)}` }];
  });
}

/** All findings, each with a key that stays the same while other nodes, shots and edges come and go. */
function listIssues(
  document: CanvasEnvelope,
  context: CanvasRuleContext,
): { key: string; issue: CanvasValidationIssue; link?: BrokenShotChain['link'] }[] {
  const normalized = normalizeCanvasDocument(document, context);
  const { errors } = validateCanvasDocument(normalized, context);
  const chainIssue = errors.find(({ code }) => code === 'graph_rule');
  const nodeIssues = errors
    .filter((issue) => issue !== chainIssue)
    .map((issue) => ({ key: `${withoutPositions(issue.path)}: ${issue.message}`, issue }));
  if (!chainIssue) return nodeIssues;
  // The verdict names the first chain only; wrong frames are among the findings on nodes.
  const chains = findBrokenShotChains(normalized).map((chain) => ({
    key: chainKey(chain),
    issue: { ...chainIssue, message: chain.message },
    link: chain.link,
  }));
  return [...nodeIssues, ...chains];
}

function chainKey({ storyboardId, shotId, kind }: BrokenShotChain): string {
  return JSON.stringify([storyboardId, shotId, kind]);
}

function withoutPositions(path: string): string {
  return path.replace(/\b(edges|shots)\[\d+\]/g, '$1');
}
