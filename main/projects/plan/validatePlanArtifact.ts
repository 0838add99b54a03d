import { prettifyError, ZodError } from 'zod';
import { parseVudeziBrief, VUDEZI_BRIEF_FILE_NAME } from '../../../common/breakdown';
import { findBrokenShotChains, hasMediaOfShots, hasShots, parseCanvasDocument } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import { parseJson } from '../../../common/json';
import { isBegunDocument, toSubAgentKey } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { awaitsAdaptation } from '../../../common/series';
import { parseAdaptationProposal } from '../../../common/series/adaptation';
import {
  getPlanArtifactSpec,
  getPlanFilesForProject,
  isPlanMarkdownPath,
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
import { type Origins, printOfDocument, readOrigins } from './OriginsFile';
import {
  checkBeatMapAgainstBrief,
  checkStoredCanvas,
  checkStoryboardBeatsAgainstBrief,
  type PlanArtifactContext,
  type PlanArtifactVerdict,
  validatePlanArtifactContent,
} from './planChecks';
import { type PlanFile, readPlanArtifact } from './planFiles';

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

/** The same, and in a replication to the breakdown of its reference. */
async function judgeWhole(
  projectId: string,
  key: string,
  text: string,
  options: DiskOptions,
): Promise<PlanArtifactVerdict> {
  const facts = await readProjectTypeAndAspectRatio(projectId);
  const verdict = await judgeText(projectId, key, text, facts, options);
  const isReplica = verdict.ok && facts.projectType === 'viral-replicate';
  return isReplica ? checkViralReplicateArtifact(projectId, key, text, options) : verdict;
}

/**
 * Checks the file of a planning step as it is stored at this moment. Agents are held to the rules when they write; what the
 * user has changed since is good as it stands. Never throws for what the files hold.
 */
export async function validatePlanArtifactOnDisk(
  projectId: string,
  primitive: string,
  options: DiskOptions = {},
): Promise<PlanArtifactVerdict> {
  const key = toSubAgentKey(primitive);
  const spec = getPlanArtifactSpec(key);
  if (!spec) return { ok: true };
  const file = await readPlanArtifact(projectId, spec.fileName, options);
  const { content, relativePath } = file;
  if (content === undefined) {
    return { ok: false, reason: 'missing', feedback: `预期文件 ${relativePath} 未落盘。` };
  }
  const isCanvas = spec.fileName === 'canvas.json';
  const verdict = isCanvas ? checkStoredCanvas(content) : await judgeWhole(projectId, key, content, options);
  if (verdict.ok || (!isCanvas && (await isLeftToUser(projectId, spec.fileName, file)))) return { ok: true };
  return { ...verdict, feedback: verdict.feedback.replace(spec.fileName, () => relativePath) };
}

/** Whether an agent has finished a text of the plan, and the user has changed it since: to him no rules apply. */
export async function isLeftToUser(
  projectId: string,
  fileName: string,
  { content = '', episodeId }: Pick<PlanFile, 'content' | 'episodeId'>,
): Promise<boolean> {
  if (!isBegunDocument(content)) return false;
  const { own, isFree } = (await readOriginsIfAny(projectId, episodeId, fileName))[fileName] ?? {};
  return own !== undefined && (isFree === true || own !== printOfDocument(content));
}

/** Whether a text keeps to the user's form, and not to that of agents: who changes a word of it needn't mend the rest. */
export async function isOfFreeForm(
  projectId: string,
  fileName: string,
  episodeId?: string,
): Promise<boolean> {
  if (!isPlanMarkdownPath(fileName)) return false;
  const options = { episodeIdHint: episodeId };
  const file = await readPlanArtifact(projectId, fileName, options);
  if (!(await isLeftToUser(projectId, fileName, file))) return false;
  const verdict = await judgeWhole(
    projectId,
    PLAN_FILE_PRIMITIVES[fileName as PlanFileName],
    file.content ?? '',
    options,
  );
  return !verdict.ok && !verdict.isElsewhere;
}

const readOriginsIfAny = (...of: Parameters<typeof readOrigins>): Promise<Origins> =>
  readOrigins(...of).catch(() => ({}));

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
  const verdict = await judgeWhole(project.id, primitive, text, options);
  if (!verdict.ok && !verdict.isElsewhere) {
    const fileName = getPlanArtifactSpec(primitive)!.fileName;
    const isHis = isBegunDocument(text) && (await isOfFreeForm(project.id, fileName, options.episodeIdHint));
    if (!isHis) return verdict;
  }
  // Once he has decided, there is a new proposal when he wants another length.
  const proposes = awaitsAdaptation(project.shortDramaProfile) || /```\s*adaptation-proposal/i.test(text);
  return primitive === 'researcher' && proposes ? checkAdaptationProposal(text) : { ok: true };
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
  const { content = '', relativePath, episodeId } = await readPlanArtifact(projectId, 'canvas.json', options);
  const canvas = parseCanvasDocument(content);
  if (!canvas || !hasShots(canvas)) {
    const feedback = `${relativePath} 里还没有分镜：请追加，保留已有节点。`;
    return { ok: false, reason: 'missing', feedback };
  }
  // One at which an agent was stopped is no finished plan; one of which something is made is the user's.
  const isFinished =
    (await readOriginsIfAny(projectId, episodeId))['canvas.json'] !== undefined || hasMediaOfShots(canvas);
  const [open] = isFinished ? [] : findBrokenShotChains(canvas);
  return open ? { ok: false, reason: 'json', feedback: `${relativePath}：${open.message}` } : verdict;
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
      // He need not keep the beats of the reference, nor what is made from his script.
      if (await isLeftToUser(projectId, 'script.md', script)) return { ok: true };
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
