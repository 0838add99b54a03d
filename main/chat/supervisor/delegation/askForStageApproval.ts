/*
 * Puts what a plan step has written before the user and turns his answer into an outcome and a
 * text for the orchestrator. The request is built from the file's content; a canvas is also
 * counted, summarized by shots and compared with what it held when its agent began. The approval
 * is recorded as open before the question goes out and as closed only once he approves, so after a
 * wish or a broken-off question it stays open and can be asked again. The outcome also sets
 * whether the run is on hold and whether the step is reopened.
 */
import {
  compareWords,
  findUnused,
  type MediaFacts,
  readWords,
  summarizeShots,
} from '../../../../common/canvas';
import type { CanvasChange } from '../../../../common/chat';
import { isPlainObject, tryParseJson } from '../../../../common/json';
import { findStageByAgentId, normalizeAgentId } from '../../../../common/pipeline';
import { getPlanArtifactSpec, type PlanPrimitiveId } from '../../../../common/storyboard';
import { readMediaFacts } from '../../../canvas';
import { findPlace, type PlaceFile } from '../../../projects';
import { keepApproval } from '../openApprovals';
import { readProjectAutoApprove } from '../readProjectAutoApprove';
import { type BegunDelegation, type DelegationRun, isInChain, reopenStep } from './DelegationRun';
import { buildStageApprovedFeedback, buildStageRevisionFeedback } from './texts';

/**
 * Both limits count characters of the text, while byteSize is taken from the whole content: a file
 * of 10,000 characters shows its first 4,000.
 */
const MARKDOWN_PREVIEW = 4_000;
const CANVAS_PREVIEW = 2_000;

/**
 * Shows the user what a step has written, and waits for a word. A wish reopens the step. Nothing when the project
 * approves by itself.
 */
export async function askForStageApproval(
  run: DelegationRun,
  key: PlanPrimitiveId,
  file: PlaceFile & { content?: string },
  runId: string,
  canvasBefore?: BegunDelegation['canvas'],
): Promise<{ outcome: 'approve' | 'revise' | 'cancelled'; feedback: string } | undefined> {
  if (await readProjectAutoApprove(run.projectId)) return undefined;
  const stage = findStageByAgentId(normalizeAgentId(key));
  if (!stage) return undefined;
  const { content = '', relativePath, absolutePath } = file;
  const request = {
    projectId: run.projectId,
    stageId: stage.stageId,
    stepId: stage.stepId,
    runId,
    primitiveId: key,
    fileName: relativePath,
    filePath: absolutePath,
    byteSize: Buffer.byteLength(content),
    ...describeContent(
      key,
      content,
      canvasBefore,
      key === 'assetGraphBuilder' ? await readFacts(run) : undefined,
    ),
  };
  // The run's own episode comes first; the file's is used only where the run has none.
  const place = { projectId: run.projectId, episodeId: run.episodeId ?? file.episodeId };
  const fileName = getPlanArtifactSpec(key)?.fileName;
  // The program may end before the answer.
  await keepApproval(place, { fileName, isOpen: true }).catch(console.warn);
  // A question that fails is treated like one without an answer: the run goes on hold and the
  // outcome is 'cancelled'.
  const answer = await run.approveStage(request).catch(() => undefined);
  const wish = answer?.feedback?.trim();
  // Set anew by each answer, so an approval or a real wish lifts an earlier hold. A refusal whose
  // feedback is only blanks trims to '' and holds the run.
  run.isOnHold = answer?.action !== 'approve' && !wish;
  if (!answer) return { outcome: 'cancelled', feedback: '用户已取消环节确认，请等待用户指示。' };
  if (answer.action === 'approve') {
    await keepApproval(place, { fileName, isOpen: false }).catch(console.warn);
    return { outcome: 'approve', feedback: buildStageApprovedFeedback(key) };
  }
  // This happens without a wish, too: the step then counts as wanted, and findUnfinishedStep will
  // name it. A step outside the chain keeps its state, and only the feedback tells of the wish.
  if (isInChain(run, key)) reopenStep(run, key);
  return {
    outcome: 'revise',
    feedback: wish
      ? buildStageRevisionFeedback(key, wish)
      : '用户未提供修改意见，请等待用户在环节确认卡片输入后再继续。',
  };
}

/** With these a canvas is told as the press for the film will find it. */
export async function readFacts({ projectId, episodeId }: DelegationRun): Promise<MediaFacts | undefined> {
  // The place is looked up inside the async function, so that the one catch covers both it and the
  // reading. Without facts the shots are still summarized.
  const read = async () => readMediaFacts(await findPlace(projectId, episodeId));
  return read().catch(() => undefined);
}

function describeContent(
  key: PlanPrimitiveId,
  content: string,
  before: BegunDelegation['canvas'],
  facts?: MediaFacts,
) {
  if (key !== 'assetGraphBuilder') {
    return { preview: content.slice(0, MARKDOWN_PREVIEW), previewFormat: 'markdown' as const };
  }
  const previewFormat = 'json' as const;
  const canvas = tryParseJson(content);
  // A canvas that does not parse, or lacks one of its lists, is shown as raw text without counts,
  // shots or changes.
  if (!isPlainObject(canvas) || !Array.isArray(canvas.nodes) || !Array.isArray(canvas.edges)) {
    return { preview: content.slice(0, MARKDOWN_PREVIEW), previewFormat };
  }
  const [nodeCount, edgeCount] = [canvas.nodes.length, canvas.edges.length];
  const preview = `节点 ${nodeCount} · 边 ${edgeCount}\n\n${content.slice(0, CANVAS_PREVIEW)}`;
  const { nodes, edges } = canvas;
  const shots = summarizeShots({ nodes, edges }, facts);
  const changes = before && listChanges(before, { nodes, edges });
  // The key is left out when there was no canvas to compare with, and also when the list is empty.
  return { preview, previewFormat, nodeCount, edgeCount, shots, ...(changes?.length && { changes }) };
}

function listChanges(
  before: NonNullable<BegunDelegation['canvas']>,
  canvas: { nodes: unknown; edges: unknown },
): CanvasChange[] {
  // The words themselves are no part of the key: a change matches one of the user's by node, shot
  // and field, even if the text differs. As a JSON array, neighbouring ids cannot run together.
  const keyOf = ({ nodeId, shotId, field }: CanvasChange) => JSON.stringify([nodeId, shotId, field]);
  const own = new Set(before.userWords.map(keyOf));
  const unused = findUnused(canvas);
  return compareWords(readWords(before.nodes), readWords(canvas.nodes)).flatMap((change) => {
    // Changes on nodes that findUnused names are dropped, whoever made them.
    if (unused.has(change.nodeId)) return [];
    return own.has(keyOf(change)) ? { ...change, isByUser: true } : change;
  });
}
