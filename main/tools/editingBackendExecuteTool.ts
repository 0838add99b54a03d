/*
 * Leads a video edit through a project's backend in phases. "prepare" finds the composition,
 * selects a backend and stores an execution; its id is the key to "edit", "render" and "collect",
 * which take the backend, the workspace and the first hash of the page from that stored record.
 * The hash lets "edit" prove that the page has changed since. Errors thrown in a phase, and
 * failures that a backend returns, both become answers with `success: false`.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool, type ToolContext } from '../../platform/agents';
import {
  type BackendExecution,
  backendExecutionStore,
  buildWorkspaceSnapshot,
  editingPlanSchema,
  getEditingBackend,
  isBackendFailure,
  selectBackend,
} from '../compositions';
import { assertCanonicalCompositionMigrated } from '../projects';
import { findComposition } from './context/findComposition';
import { buildRenderSuccessProof, buildVerifiedFileChangeProof, hashFileIfExists } from './proofs';
import { TOOL_IDS } from './toolIds';

/**
 * `plan` and `backendExecutionId` are optional because each belongs to some phases only; `prepare`
 * and `execute` check for them and throw when they are missing.
 */
const inputSchema = z.object({
  projectId: z.string().min(1),
  episodeId: z.string().optional(),
  phase: z.enum(['prepare', 'edit', 'render', 'collect']),
  plan: editingPlanSchema.optional().describe('Required for prepare'),
  backendExecutionId: z.string().optional().describe('The answer of prepare; required for the other phases'),
  options: z.record(z.string(), z.unknown()).optional(),
});

export function createEditingBackendExecuteTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.editingBackendExecute,
    description:
      'Execute video editing through the project backend adapter (ZeravUrarus, DaVinci Resolve, with fallback).',
    requireApproval: true,
    inputSchema,
    async execute(call, context) {
      try {
        // Handled apart from `PHASES`: no execution exists yet, and this phase needs the call and
        // its context.
        if (call.phase === 'prepare') return await prepare(call, context);
        const { backendExecutionId } = call;
        if (!backendExecutionId) throw new Error('edit/render/collect requires backendExecutionId');
        // The `await` keeps a rejected phase inside this `try`; without it the error would pass
        // the `catch` by.
        return await PHASES[call.phase](backendExecutionStore.get(backendExecutionId));
      } catch (error) {
        return { success: false, message: messageOf(error, 'Backend execution failed') };
      }
    },
  });
}

async function prepare(call: z.infer<typeof inputSchema>, context: ToolContext) {
  const { projectId, plan: wanted } = call;
  const found = await findComposition(call, context);
  if (!found) throw new Error(`Project not found: ${projectId}`);
  const { project, place, episodeId } = found;
  await assertCanonicalCompositionMigrated(projectId, episodeId);
  if (!wanted) throw new Error('prepare phase requires plan');
  // The episode that was found wins over one named in the plan: metadata `{ a: 1, episodeId: "x"
  // }` with episode "y" becomes `{ a: 1, episodeId: "y" }`. Without an episode the metadata stays
  // as given.
  const plan = { ...wanted, ...(episodeId && { metadata: { ...wanted.metadata, episodeId } }) };

  const selection = selectBackend(project, plan.capabilityNeeds);
  const backend = getEditingBackend(selection.selectedBackendId);
  const metadata = backend.prepare(plan);
  // Returns before anything is stored, so a refused plan leaves no execution behind.
  if (isBackendFailure(metadata)) return refuse(metadata);
  const workspace = buildWorkspaceSnapshot(place);
  // The state against which "edit" measures. It must be taken now, before tools change the page: a
  // later hash would already contain the change.
  const pageSha256 = await hashFileIfExists(workspace.compositionPath);
  const backendId = backend.id;
  const prepared = { backendId, plan, metadata, workspace, pageSha256 };
  const { backendExecutionId } = backendExecutionStore.create(prepared);
  // For the answer only. The later phases read the stored `prepared`, not what the model sends
  // back.
  const preparedContext = {
    backendId,
    projectId,
    backendExecutionId,
    workingPaths: [],
    metadata: { ...metadata, workspaceSnapshot: workspace },
  };
  const message = 'Backend prepare completed';
  return { success: true, backendExecutionId, preparedContext, selection, message };
}

/**
 * Its keys are the values of `phase` other than "prepare", by which `execute` picks one. A new
 * phase needs an entry here.
 */
const PHASES = {
  async edit(execution: BackendExecution) {
    const editResult = await getEditingBackend(execution.backendId).edit(execution);
    if (isBackendFailure(editResult)) return refuse(editResult);
    const { backendExecutionId, pageSha256, workspace } = execution;
    const page = workspace.compositionPath;
    // Compares the page with its hash from "prepare". Without such a hash the page counts as
    // created, not edited.
    const delegationProof = await buildVerifiedFileChangeProof({
      operation: pageSha256 ? 'edit' : 'create',
      absolutePaths: [page],
      beforeSha256ByPath: { [page]: pageSha256 },
      backendExecutionId,
    });
    // A missing proof is no failure: the phase can be called again with the same id once the page
    // has been changed.
    const message = delegationProof
      ? 'Backend edit completed'
      : 'index.html is as it was at "prepare": change it with zeravuraru_edit or patch_zeravuraru_timeline, then call this phase again for the proof.';
    return { success: true, editResult, ...(delegationProof && { delegationProof }), message };
  },

  async render(execution: BackendExecution) {
    const renderResult = await getEditingBackend(execution.backendId).render(execution);
    if (isBackendFailure(renderResult)) return refuse(renderResult);
    return { success: true, renderResult, message: 'Backend render completed' };
  },

  async collect(execution: BackendExecution) {
    const outputs = await getEditingBackend(execution.backendId).collect(execution);
    if (isBackendFailure(outputs)) return refuse(outputs);
    const { backendExecutionId, workspace } = execution;
    const delegationProof = await buildRenderSuccessProof({
      absoluteOutputPath: workspace.exportPath,
      backendExecutionId,
    });
    // Comes last, so an execution whose collecting or proof throws isn't marked as complete.
    backendExecutionStore.complete(backendExecutionId);
    const message = 'Backend outputs collected';
    return { success: true, outputs, ...(delegationProof && { delegationProof }), message };
  },
};

/**
 * Gives a backend's failure the same shape as a thrown error, and keeps its details in `error`.
 */
function refuse(error: { message: string }) {
  return { success: false, error, message: error.message };
}
