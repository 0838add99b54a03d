import { prettifyError, ZodError } from 'zod';
import { parseVudeziBrief, VUDEZI_BRIEF_FILE_NAME } from '../../../common/breakdown';
import {
  collectCanvasNodes,
  hasShots,
  isMadeByRun,
  nodeHasResult,
  parseCanvasDocument,
} from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import { parseJson } from '../../../common/json';
import { toSubAgentKey } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { awaitsAdaptation } from '../../../common/series';
import { parseAdaptationProposal } from '../../../common/series/adaptation';
import {
  getPlanArtifactSpec,
  getPlanFilesForProject,
  isSeriesPlanProject,
  PLAN_FILE_PRIMITIVES,
  type PlanFileName,
  type PlanPrimitiveId,
} from '../../../common/storyboard';
import { readRegularText } from '../../../platform/files';
import { resolveSafePath } from '../record/projectPaths';
import { readProjectById } from '../record/projectRecord';
import { readProjectTypeAndAspectRatio } from '../visualSpec/visualSpecStore';
import { needsPrompts } from './needsPrompts';
import {
  checkBeatMapAgainstBrief,
  checkStoryboardBeatsAgainstBrief,
  type PlanArtifactContext,
  type PlanArtifactVerdict,
  validatePlanArtifactContent,
} from './planChecks';
import { readPlanArtifact } from './planFiles';

interface DiskOptions {
  episodeIdHint?: string;
}

/** Holds a text to the rules of its step. Where no shot is made from a prompt, any text will do for the prompts. */
async function judgeText(
  projectId: string,
  key: string,
  text: string,
  facts: PlanArtifactContext,
  options: DiskOptions,
): Promise<PlanArtifactVerdict> {
  const verdict = validatePlanArtifactContent(key, text, facts);
  if (verdict.ok || key !== 'promptMaster' || !text.trim()) return verdict;
  const storyboard = (await readPlanArtifact(projectId, 'storyboard.md', options)).content ?? '';
  return (await needsPrompts(projectId, facts.projectType, storyboard)) ? verdict : { ok: true };
}

/** Checks the file of a planning step as it is stored at this moment. Never throws for what the files hold. */
export async function validatePlanArtifactOnDisk(
  projectId: string,
  primitive: string,
  options: DiskOptions = {},
): Promise<PlanArtifactVerdict> {
  const key = toSubAgentKey(primitive);
  const spec = getPlanArtifactSpec(key);
  if (!spec) return { ok: true };
  const { content, relativePath } = await readPlanArtifact(projectId, spec.fileName, options);
  if (content === undefined) {
    return { ok: false, reason: 'missing', feedback: `预期文件 ${relativePath} 未落盘。` };
  }
  const facts = await readProjectTypeAndAspectRatio(projectId);
  const verdict = await judgeText(projectId, key, content, facts, options);
  if (!verdict.ok && !(spec.fileName === 'canvas.json' && isLeftToUser(content, verdict.isUnfinished))) {
    return { ...verdict, feedback: verdict.feedback.replace(spec.fileName, () => relativePath) };
  }
  const isReplica = facts.projectType === 'viral-replicate';
  return isReplica ? checkViralReplicateArtifact(projectId, key, content, options) : { ok: true };
}

/**
 * Holds a text to all the rules of its step before it takes the place of the file. What is wrong with another file is no
 * fault of the text.
 */
export async function validatePlanDraft(
  project: ProjectRecord,
  primitive: PlanPrimitiveId,
  text: string,
  options: DiskOptions = {},
): Promise<PlanArtifactVerdict> {
  const facts = await readProjectTypeAndAspectRatio(project.id);
  const verdict = await judgeText(project.id, primitive, text, facts, options);
  if (!verdict.ok) return verdict;
  if (facts.projectType === 'viral-replicate') {
    const replica = await checkViralReplicateArtifact(project.id, primitive, text, options);
    if (!replica.ok && !replica.isElsewhere) return replica;
  }
  // Once he has decided, there is a new proposal when he wants another length.
  const proposes = awaitsAdaptation(project.shortDramaProfile) || /```\s*adaptation-proposal/i.test(text);
  return primitive === 'researcher' && proposes ? checkAdaptationProposal(text) : verdict;
}

/** The user decides by the proposal in the report: what the program can't read, it can't show him. */
function checkAdaptationProposal(research: string): PlanArtifactVerdict {
  try {
    parseAdaptationProposal(research);
    return { ok: true };
  } catch (error) {
    const feedback = error instanceof ZodError ? prettifyError(error) : messageOf(error);
    return { ok: false, reason: 'format', feedback: `adaptation-proposal: ${feedback}` };
  }
}

/** Whether a planning step has done its work: its file is right, and a canvas holds the plan. */
export async function validatePlanStep(
  projectId: string,
  primitive: string,
  options: DiskOptions = {},
): Promise<PlanArtifactVerdict> {
  const verdict = await validatePlanArtifactOnDisk(projectId, primitive, options);
  if (!verdict.ok || toSubAgentKey(primitive) !== 'assetGraphBuilder') return verdict;
  const { content = '', relativePath } = await readPlanArtifact(projectId, 'canvas.json', options);
  if (hasShots({ nodes: parseCanvasDocument(content)?.nodes })) return verdict;
  return { ok: false, reason: 'missing', feedback: `${relativePath} 里还没有分镜：请追加，保留已有节点。` };
}

/**
 * Agents are held to the rules of a canvas when they write it, and a plan until something of it is made. From then on the
 * canvas is the user's: what he changes there, or has not filled in yet, is no fault that stops others.
 */
function isLeftToUser(content: string, isUnfinished = false): boolean {
  if (isUnfinished) return true;
  const nodes = collectCanvasNodes(parseCanvasDocument(content)?.nodes);
  return nodes.some((node) => isMadeByRun(node) && nodeHasResult(node.type, node.data ?? {}));
}

/** A replication follows the breakdown of its reference. */
async function checkViralReplicateArtifact(
  projectId: string,
  key: string,
  content: string,
  options: DiskOptions,
): Promise<PlanArtifactVerdict> {
  let fault: string | undefined;
  try {
    const file = resolveSafePath(projectId, VUDEZI_BRIEF_FILE_NAME);
    const brief = parseVudeziBrief(parseJson(await readRegularText(file)));
    if (key === 'viralWriter') fault = checkBeatMapAgainstBrief(content, brief);
    if (key === 'storyboardMaster') {
      const script = await readPlanArtifact(projectId, 'script.md', options);
      const feedback = script.content && checkBeatMapAgainstBrief(script.content, brief);
      if (feedback) return { ok: false, reason: 'format', feedback, isElsewhere: true };
      fault = checkStoryboardBeatsAgainstBrief(content, brief, script.content);
    }
  } catch {
    const feedback = 'vudezi-brief.json 未落盘或无效';
    return { ok: false, reason: 'missing', feedback, isElsewhere: true };
  }
  return fault ? { ok: false, reason: 'format', feedback: fault } : { ok: true };
}

/** The plan files of a project that are missing or break their rules, in the order of planning. */
export async function listFailingPlanFiles(projectId: string): Promise<PlanFileName[]> {
  const project = await readProjectById(projectId);
  const failing: PlanFileName[] = [];
  const isSeries = isSeriesPlanProject(project);
  for (const name of getPlanFilesForProject(project?.projectType, { isSeries })) {
    const verdict = await validatePlanArtifactOnDisk(projectId, PLAN_FILE_PRIMITIVES[name]);
    if (!verdict.ok) failing.push(name);
  }
  return failing;
}
