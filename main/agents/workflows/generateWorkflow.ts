import { isUntouchedComposition } from '../../../common/compositions';
import { ZERAVURARU_EDIT_STEP_PROMPT } from '../../../common/instructions';
import { type Place, type ProjectRecord, placeFields } from '../../../common/project';
import { GENERATE_WORKFLOW, type WorkflowPlan } from '../../../common/workflow';
import { defineWorkflow } from '../../../platform/agents';
import { readTextIfThere } from '../../../platform/files';
import { tellPage } from '../../chat';
import {
  beginCut,
  fontCatalogService,
  listMissingMedia,
  readFilmState,
  withEditorAtWork,
} from '../../compositions';
import { fileOf, folderOf, readProjectById } from '../../projects';
import { translateMain } from '../../requests';
import { keepSeenPage, sha256Of } from '../../tools';
import { describeCut, STILL_BEHIND } from './describeCut';
import { listFailures, makeAssets } from './makeAssets';
import { prepareSteps } from './prepareSteps';
import {
  type AskAgent,
  appendStepText,
  type PlannedSteps,
  runPlannedSteps,
  type StepAtWork,
  type WorkflowState,
} from './runPlannedSteps';

const ASSETS_STEP = 'generate-assets';
const EDIT_STEP = 'zeravuraru-edit';

/** Makes the media of the canvas, and from them the first cut. */
export function buildVideoProductionGeneratePlan(
  project: ProjectRecord,
  place: Place,
  sourceStageId = 'orchestrator',
  /** What the user has said in the talk, the oldest first. */
  wishes: readonly Wish[] = [],
): WorkflowPlan {
  const { projectId } = place;
  const topic = project.topic?.trim() || '视频制作';
  const assets = [
    `projectId: ${projectId}`,
    `topic: ${topic}`,
    'Order the open nodes of canvas.json per asset-generator instructions.',
    'Persist node updates via patch_canvas_json only; do not rewrite canvas.json with workspace write.',
  ];
  const edit = [`projectId: ${projectId}`, ZERAVURARU_EDIT_STEP_PROMPT, ...listWishes(wishes)];
  return {
    workflowId: GENERATE_WORKFLOW,
    ...placeFields(place),
    topic,
    sourceStageId,
    steps: [
      { stepId: ASSETS_STEP, agentId: 'asset-generator', prompt: assets.join('\n'), dependsOn: [] },
      { stepId: EDIT_STEP, agentId: 'video-editor', prompt: edit.join('\n\n'), dependsOn: [ASSETS_STEP] },
    ],
  };
}

/** Something that the user has said; an old one was said before the present cut was made, or of another episode. */
export interface Wish {
  text: string;
  isOld: boolean;
}

/** An editor that takes "delete the last shot" for news would delete another one. */
function listWishes(wishes: readonly Wish[]): string[] {
  const list = (title: string, isOld: boolean) => {
    const lines = wishes.filter((wish) => wish.isOld === isOld).map(({ text }) => `- ${text}`);
    return lines.length > 0 ? [[title, ...lines].join('\n')] : [];
  };
  return [
    ...list(
      'Done already, in the present cut or another episode. Keep to its rules ("no music"; later ones win) and to its prices, names, dates and data, whatever older documents say, and do none of it again:',
      true,
    ),
    ...list(
      'What the user has asked for in the talk, the oldest first. Later wishes win, and all of them over older documents and notes:',
      false,
    ),
  ];
}

const STEPS: PlannedSteps = {
  workflowId: GENERATE_WORKFLOW,
  // The user starts it by hand, and knows that it pays and writes.
  questions: 'approve',
  isPerEpisode: true,
  maxSteps: ({ stepId }) => (stepId === ASSETS_STEP ? 80 : 60),
  outputOf: ({ stepId }, place) =>
    fileOf(place, stepId === ASSETS_STEP ? 'canvas.json' : `${stepId}.md`).absolutePath,
  promptOf: ({ stepId, prompt }, state) => (stepId === ASSETS_STEP ? prompt : withFailures(prompt, state)),
  async execute(work, askAgent) {
    const { stepId } = work.step;
    if (stepId === ASSETS_STEP) return makeAssets(work, askAgent);
    if (stepId === EDIT_STEP) return withEditorAtWork(work.place, () => cutFilm(work, askAgent));
    await keepAnswer(work, await askAgent());
  },
};

async function cutFilm(work: StepAtWork, askAgent: AskAgent): Promise<void> {
  const { place } = work;
  const keepCut = await beginCut(place);
  const { step } = await readFilmState(place);
  const before = await readPage(place);
  const { relativePath, absolutePath } = fileOf(place, 'index.html');
  const page = tellPage(relativePath, before);
  const told = await describeCut(place, step, page);
  const onRun = (runId: string) => {
    const editor = { runId, agent: { agentId: work.step.agentId } };
    if (page && told.includes(page)) keepSeenPage(editor, absolutePath, sha256Of(before ?? ''));
  };
  let answer = await askAgent(told, { onRun });
  // Who says so twice may be right: a new voice of the same length needs no new cut.
  if (step === 'behind' && (await readPage(place)) === before) {
    answer = await askAgent(STILL_BEHIND, { onRun });
  }
  await assertCut(work);
  const left = await keepCut();
  if (left.length > 0) throw new Error(translateMain('chatRuns.notCutIn', { names: left.join(', ') }));
  await keepAnswer(work, answer);
  await readyFonts(work);
}

/** The film is its work; a closing word is not asked for. */
async function keepAnswer(work: StepAtWork, answer: Awaited<ReturnType<AskAgent>>): Promise<void> {
  if (answer.end !== 'empty') await appendStepText(work, answer);
}

export function createGenerateWorkflow() {
  return defineWorkflow({
    id: GENERATE_WORKFLOW,
    steps: [prepareSteps, { id: 'execute-steps', execute: (context) => runPlannedSteps(context, STEPS) }],
  });
}

/** An editor that does not know would look for the missing media, or wait for them. */
function withFailures(prompt: string, { failedNodes = [] }: WorkflowState): string {
  if (failedNodes.length === 0) return prompt;
  return `${prompt}\n\nThese nodes could not be generated. Assemble the film without them, and name them in your answer:\n${listFailures(failedNodes)}`;
}

const readPage = (place: Place) => readTextIfThere(fileOf(place, 'index.html').absolutePath);

/** An editor that only says so has cut nothing. */
async function assertCut({ place }: StepAtWork): Promise<void> {
  const page = await readPage(place);
  if (page && isUntouchedComposition(page)) throw new Error(translateMain('chatRuns.notCut'));
  const missing = await listMissingMedia(place);
  if (missing.length > 0)
    throw new Error(translateMain('chatRuns.filesMissing', { names: missing.join(', ') }));
}

/** The editor may have named fonts that the workspace lacks. */
async function readyFonts({ place, ids, context }: StepAtWork): Promise<void> {
  if (!fontCatalogService) throw new Error('Font catalog service is not initialized');
  const fonts = (await readProjectById(place.projectId))
    ? await fontCatalogService.ensureWorkspaceFontsReady(folderOf(place))
    : await fontCatalogService.ensureProjectFontsReady(place.projectId);
  if (!fonts.ok) throw new Error(fonts.error ?? 'Project fonts incomplete after zeravuraru-edit');
  const count = fonts.materialized.length;
  if (count > 0) {
    await context.writer?.write({ kind: 'tessaloom-fonts-materialized', stepId: ids.stepId, count });
  }
}
