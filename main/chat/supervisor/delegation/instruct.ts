/*
 * Decides what a delegated agent is told and how many steps it may take. readFacts gathers the
 * state of the step's file, and instruct turns it into a prompt by taking the first case that
 * fits: work without a plan file or for the whole series, a retry, a change to a good file, or
 * writing in full. Retries come from the run, and open drafts are looked up by its plan execution,
 * so a cut-off step can go on where it stopped.
 */
import { parseCanvasDocument } from '../../../../common/canvas';
import { isBegunDocument, SUB_AGENT_MAX_STEPS } from '../../../../common/pipeline';
import {
  buildPlanArtifactOutputFormat,
  getPlanArtifactSpec,
  isPlanPrimitive,
} from '../../../../common/storyboard';
import { listUnbegunShots } from '../../../canvas';
import { isForWholeSeries } from '../../../instructions';
import { readPlanArtifact, readProjectTypeAndAspectRatio, validatePlanStep } from '../../../projects';
import { dropOpenDraft, findPlanDraft } from '../../../tools';
import { type DelegationRun, NOT_FINISHED, SERIES_WRITERS } from './DelegationRun';
import {
  buildBegunBlock,
  buildContinuation,
  buildDelegationRetryPrompt,
  buildIncrementalBlock,
  tellUnbegunShots,
} from './texts';

/** Enough for a change to a file that is good already. */
const INCREMENTAL_MAX_STEPS = 12;

/**
 * Takes an ASCII or a full-width colon and any letter case, and the first match decides:
 * "Mode：FULL" counts as redone, "mode: fuller" does not match.
 */
export const MODE = /mode\s*[:：]\s*(incremental|full)\b/i;
export const isRedone = (prompt: string) => MODE.exec(prompt)?.[1]?.toLowerCase() === 'full';

interface StepFacts {
  /** Agents that write no plan file have none. */
  fileName?: string;
  absolutePath?: string;
  content?: string;
  isGood: boolean;
  /** What is wrong with it, if it isn't. */
  fault: string;
  outputFormat: string;
}

/**
 * A key without a plan file is validated all the same, but gets neither content nor path.
 */
export async function readFacts({ projectId, episodeId }: DelegationRun, key: string): Promise<StepFacts> {
  const options = { episodeIdHint: episodeId };
  const { projectType } = await readProjectTypeAndAspectRatio(projectId);
  const fileName = getPlanArtifactSpec(key)?.fileName;
  const verdict = await validatePlanStep(projectId, key, options);
  const file = fileName && (await readPlanArtifact(projectId, fileName, options));
  return {
    fileName,
    ...(file && { content: file.content, absolutePath: file.absolutePath }),
    isGood: verdict.ok,
    fault: verdict.ok ? '' : verdict.feedback,
    outputFormat: buildPlanArtifactOutputFormat(key, projectType),
  };
}

/** What the agent is told, and how many steps it has. */
export async function instruct(run: DelegationRun, key: string, prompt: string, facts: StepFacts) {
  const { fileName, absolutePath = '', content = '', isGood, fault, outputFormat } = facts;
  const whole = { maxSteps: SUB_AGENT_MAX_STEPS };
  const isSeriesWork = SERIES_WRITERS.includes(key) && (run.isWholeSeries || isForWholeSeries(prompt));
  // To edit a film or to write a text is a whole piece of work each time.
  if (!fileName || isSeriesWork) return { ...whole, prompt };
  const retry = isPlanPrimitive(key) ? run.retries.get(key) : undefined;
  if (retry) {
    // Without a usable part to go on from, this is undefined and the ordinary retry prompt
    // follows.
    const goesOn = retry.reason === NOT_FINISHED && (await describeRest(run, facts));
    if (goesOn) return { ...whole, prompt: prompt + goesOn };
    const saved = { fileName, savedContent: content };
    return { ...whole, prompt: buildDelegationRetryPrompt({ prompt, ...retry, ...saved, outputFormat }) };
  }
  // Must stay below the retry branch: describeRest continues from this very draft, while a fresh
  // start must not pick up an old one.
  dropOpenDraft(run.plan.planExecutionId, absolutePath);
  // A faulty file never gets the short budget, even if the prompt says "mode: incremental".
  if (isGood && !isRedone(prompt)) {
    return { prompt: prompt + buildIncrementalBlock(fileName, content), maxSteps: INCREMENTAL_MAX_STEPS };
  }
  const isBegun = !isGood && fileName !== 'canvas.json' && isBegunDocument(content);
  return {
    ...whole,
    prompt: prompt + (isBegun ? buildBegunBlock(fileName, content, fault) : '') + outputFormat,
  };
}

/** For a step of which a part is there: nobody writes that twice. */
async function describeRest(run: DelegationRun, facts: StepFacts): Promise<string | undefined> {
  const { fileName = '', absolutePath = '', content = '' } = facts;
  if (fileName === 'canvas.json') {
    // A canvas that can't be parsed or has no nodes holds nothing to continue.
    if (!parseCanvasDocument(content)?.nodes.length) return undefined;
    const unbegun = await listUnbegunShots(run.projectId, run.episodeId);
    return `${buildIncrementalBlock(fileName, content)}\n\n${tellUnbegunShots(unbegun)}`;
  }
  const draft = findPlanDraft(run.plan.planExecutionId, absolutePath);
  return draft && buildContinuation(fileName, draft.content);
}
