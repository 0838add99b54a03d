import { isPlainObject, textOf } from '../../../common/json';
import type { ToolResultRecord } from '../../../platform/agents';
import { TOOL_IDS } from '../toolIds';
import {
  type ArtifactWriteProof,
  type DelegationProof,
  isArtifactWriteProof,
  isDelegationProof,
  isEditProof,
} from './DelegationProof';

/** The writers of planning files. */
export const ARTIFACT_WRITE_TOOL_IDS: ReadonlySet<string> = new Set([
  TOOL_IDS.commitPlanArtifact,
  TOOL_IDS.writeCanvasJson,
  TOOL_IDS.patchCanvasJson,
  TOOL_IDS.repairJsonFile,
]);

/** Those that change the page of a film. */
export const EDIT_TOOL_IDS: ReadonlySet<string> = new Set([
  TOOL_IDS.editingBackendExecute,
  TOOL_IDS.zeravuraruEdit,
  TOOL_IDS.patchZeravuraruTimeline,
]);

/** The tools whose results may carry a proof; what another one answers under this name proves nothing. */
export const PROOF_TOOL_IDS: ReadonlySet<string> = new Set([
  TOOL_IDS.editingBackendExecute,
  TOOL_IDS.zeravuraruEdit,
  TOOL_IDS.zeravuraruLint,
  TOOL_IDS.zeravuraruRender,
  ...ARTIFACT_WRITE_TOOL_IDS,
]);

export function extractDelegationProof(toolName: string, result: unknown): DelegationProof | undefined {
  if (!PROOF_TOOL_IDS.has(toolName) || !isPlainObject(result)) return undefined;
  if (isDelegationProof(result.delegationProof)) return result.delegationProof;
  if (toolName !== TOOL_IDS.zeravuraruLint || result.lintState !== 'pass') return undefined;
  const lintExitCode = typeof result.exitCode === 'number' ? result.exitCode : 0;
  const proof = {
    kind: 'lint-success',
    operation: 'lint',
    lintExitCode,
    timestamp: new Date().toISOString(),
  };
  return isDelegationProof(proof) ? proof : undefined;
}

interface Candidates {
  /** What the delegation itself reported. */
  preferred?: unknown;
  toolResults?: ToolResultRecord[];
}

export function listSuccessfulToolNames(toolResults: ToolResultRecord[] = []): string[] {
  return succeeded(toolResults).map(({ toolName }) => toolName);
}

/** The proof of an edit when there is one, else the first of any kind. */
export function selectDelegationProof(candidates: Candidates): DelegationProof | undefined {
  const proofs = listProofs(candidates);
  return proofs.find(isEditProof) ?? proofs[0];
}

export function selectArtifactWriteProof(candidates: Candidates): ArtifactWriteProof | undefined {
  return listProofs(candidates).find(isArtifactWriteProof);
}

/** Why the last attempt to write with one of these tools was refused, if it was. */
export function findWriteRefusal(
  toolResults: ToolResultRecord[] = [],
  tools = ARTIFACT_WRITE_TOOL_IDS,
): string | undefined {
  const last = toolResults.findLast(({ toolName }) => tools.has(toolName));
  const result = isPlainObject(last?.result) ? last.result : {};
  if (!last || (!last.isError && result.success !== false)) return undefined;
  const { validationFeedback, errorSummary, message, error, lostShots, hint } = result;
  // The text is kept, and one short call is enough: whoever comes next should not write it again.
  if (lostShots) return `${message}。${hint}`;
  const reasons = [validationFeedback, errorSummary, message, error, last.result, last.toolName];
  return reasons.map(textOf).find(Boolean);
}

/** Whether the last attempt to write a planning file was longer than the model's greatest answer. */
export function endsInCutWrite(toolResults: ToolResultRecord[]): boolean {
  const last = toolResults.findLast(({ toolName }) => ARTIFACT_WRITE_TOOL_IDS.has(toolName));
  return Boolean(last?.isError) && /^This call was cut off/.test(findWriteRefusal(toolResults) ?? '');
}

/** The call that wrote a planning file and succeeded. */
export function findArtifactWriteToolResult(
  toolResults: ToolResultRecord[] = [],
  toolCallId: string,
): ToolResultRecord | undefined {
  return succeeded(toolResults).find(
    (call) =>
      ARTIFACT_WRITE_TOOL_IDS.has(call.toolName) &&
      call.toolCallId === toolCallId &&
      isArtifactWriteProof(extractDelegationProof(call.toolName, call.result)),
  );
}

function listProofs({ preferred, toolResults = [] }: Candidates): DelegationProof[] {
  const found = succeeded(toolResults).map(({ toolName, result }) =>
    extractDelegationProof(toolName, result),
  );
  return [preferred, ...found].filter(isDelegationProof);
}

/** Most tools tell in their answer that they could not do it. */
function succeeded(toolResults: ToolResultRecord[]): ToolResultRecord[] {
  return toolResults.filter(
    ({ isError, toolName, result }) =>
      !isError && toolName && !(isPlainObject(result) && result.success === false),
  );
}
