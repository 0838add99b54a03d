/*
 * Reports on the composition in a workspace as if it were carrying out a plan, without changing or
 * rendering anything itself. Preparing picks a workflow from the needs, and that workflow is
 * repeated in the metadata of the later phases. Editing answers from the plan alone. Rendering and
 * collecting first ask whether a current film exists, and otherwise answer with a failure that
 * tells the agent what to do next.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_EXPORT_PATH } from '../../../common/compositions';
import { UNFINISHED } from '../../../common/tasks';
import { taskQueueService } from '../../tasks';
import { isFilmCurrent } from '../film/readFilmState';
import { COMPOSITION_FILE, type WorkspaceSnapshot } from '../workspace/WorkspaceSnapshot';
import type { BackendExecution } from './BackendExecutionStore';
import type { EditingBackend, EditingBackendFailure } from './EditingBackend';
import type { EditingCapability } from './editingPlan';

const id = 'zeravurarus';

/**
 * The composition of the workspace. The agent changes and renders it with tools of their own; this says where the work
 * stands.
 */
export const zeravurarusBackend: EditingBackend = {
  id,
  supports: ['compose-html', 'render-video', 'captions-readable', 'cards-overlay'],
  healthCheck: () => ({ ok: true }),
  // This becomes the metadata of the execution, from which factsOf later reads the workflow.
  prepare: ({ capabilityNeeds, nodeRefs = [] }) => ({
    workflowPipeline: pickWorkflowPipeline(capabilityNeeds),
    nodeRefs,
  }),

  async edit(execution) {
    const { operations } = execution.plan;
    const kinds = operations.map(({ kind }) => kind);
    const facts = factsOf(execution);
    // Only 'patch-timeline' counts as a change to the composition; with 'apply-cards' alone no
    // path is listed. The metadata is spread again because a plain override would lose the
    // workflow.
    return {
      ...facts,
      modifiedPaths: kinds.filter((kind) => kind === 'patch-timeline').map(() => COMPOSITION_FILE),
      warnings: [],
      metadata: { ...facts.metadata, operationsApplied: kinds },
    };
  },

  async render(execution) {
    const missing = await whyNoFilm(execution.workspace);
    return missing ?? { ...factsOf(execution), outputPaths: [DEFAULT_EXPORT_PATH], warnings: [] };
  },

  async collect(execution) {
    const { plan, workspace } = execution;
    const missing = await whyNoFilm(workspace);
    if (missing) return missing;
    const transcript = `transcripts/${workspace.projectId}.json`;
    // The file is looked up under the workspace root, but the answer carries the relative path.
    // Without a need for captions it is left out even if it exists.
    const hasTranscript =
      plan.capabilityNeeds.includes('captions-readable') &&
      existsSync(join(workspace.workspaceRoot, transcript));
    return {
      ...factsOf(execution),
      exportPaths: [DEFAULT_EXPORT_PATH],
      previewPaths: [],
      transcriptPaths: hasTranscript ? [transcript] : [],
    };
  },
};

/**
 * The first match wins, so captions outrank cards and cards outrank composing. Needs such as
 * 'render-video' alone end at 'general-video'.
 */
export function pickWorkflowPipeline(needs: readonly EditingCapability[]): string {
  if (needs.includes('captions-readable')) return 'embedded-captions';
  if (needs.includes('cards-overlay')) return 'talking-head-recut';
  return needs.includes('compose-html') ? 'motion-graphics' : 'general-video';
}

function factsOf({ backendExecutionId, metadata }: BackendExecution) {
  // Only the workflow is passed on; the node references stay in the execution.
  const { workflowPipeline } = metadata;
  return { backendId: id, backendExecutionId, metadata: { workflowPipeline } } as const;
}

/** Nothing once there is a film of the page as it stands. */
async function whyNoFilm(workspace: WorkspaceSnapshot): Promise<EditingBackendFailure | undefined> {
  const { workspaceRoot, projectId, episodeId } = workspace;
  // A task may carry null for a film without an episode, while the workspace has undefined; both
  // must count as the same.
  const isRendering = taskQueueService
    .getQueue({ type: 'zeravuraru-render', projectId, status: UNFINISHED })
    .some(({ args }) => (args.episodeId ?? undefined) === episodeId);
  // A running render outweighs a current film, because its result is still to come.
  if (!isRendering && (await isFilmCurrent(workspaceRoot))) return undefined;
  const message = isRendering
    ? 'The film that zeravuraru_render ordered is still being made: call this phase again later, and do not order it twice.'
    : `${DEFAULT_EXPORT_PATH} is missing or older than ${COMPOSITION_FILE} and its media: call zeravuraru_render, then this phase again when the film is made.`;
  return { backendId: id, code: 'output-missing', message };
}
