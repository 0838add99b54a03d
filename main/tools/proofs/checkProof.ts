import type { ToolResultRecord } from '../../../platform/agents';
import { TOOL_IDS } from '../toolIds';
import { sha256File } from './buildProofs';
import { isArtifactWriteProof, isEditProof, isSameHash } from './DelegationProof';
import { findArtifactWriteToolResult } from './selectProof';

/** A reason is for the agent that delegated. */
export type ProofVerdict = { ok: true } | { ok: false; reason: string };

const refuse = (reason: string): ProofVerdict => ({ ok: false, reason });

/** Whether a delegation to the video editor left an edit behind, or had the film rendered: both are what users ask for. */
export function checkEditDelegationProof(delegation: {
  proof?: { kind: string };
  text: string;
  toolNames?: string[];
}): ProofVerdict {
  const { proof, text, toolNames = [] } = delegation;
  if (isEditProof(proof) || toolNames.includes(TOOL_IDS.zeravuraruRender)) return { ok: true };
  const tools = `已执行工具：${toolNames.join(', ') || '无'}。`;
  if (proof?.kind === 'lint-success' || proof?.kind === 'render-success') {
    return refuse(
      `video-editor 委派仅有 lint/render 附加验证，缺少编辑变更 proof，不能标记完成。${tools}请继续调用 editing_backend_execute（phase=edit）或 zeravuraru_edit write/create 产生 verified-file-change，再 lint，并输出摘要。`,
    );
  }
  if (proof) {
    return refuse('video-editor 委派 proof 结构、operation 或文件哈希无效，不能标记完成。');
  }
  if (text.trim() === '') {
    return refuse(
      `video-editor 委派无文本且无可信编辑 proof，不能标记完成。${tools}load_skill/read_file/list_files 不算完成；请调用 editing_backend_execute edit 或 zeravuraru_edit write/create，再 zeravuraru_lint（lintState=pass），并输出摘要。`,
    );
  }
  return refuse(
    `video-editor 委派完成但缺少可信编辑 proof（仅文本不能视为完成）。${tools}请通过 editing_backend_execute 或 zeravuraru_edit 产生 verified-file-change / structured-no-op 后重试。`,
  );
}

export interface ExpectedArtifact {
  primitiveId: string;
  projectId: string;
  planExecutionId: string;
  expectedAbsolutePath: string;
  expectedRelativePath: string;
  episodeId?: string;
  toolResults?: ToolResultRecord[];
  /** The proof was seen at the write itself, so that its call need not be among `toolResults`. */
  trustedStoredProof: boolean;
}

/** Whether a proof is that of this planning step, and its file still as it was proven. */
export async function verifyArtifactWriteProof({
  proof,
  ...expected
}: ExpectedArtifact & { proof: unknown }): Promise<ProofVerdict> {
  if (!isArtifactWriteProof(proof)) return refuse('proof 不是有效的 artifact-write');
  const {
    artifact,
    paths: [file],
  } = proof;
  if (artifact.runId !== expected.planExecutionId) return refuse('proof.runId 与当前 planExecutionId 不一致');
  if (artifact.primitiveId !== expected.primitiveId) {
    return refuse(`proof.primitiveId 期望 ${expected.primitiveId}，实际 ${artifact.primitiveId}`);
  }
  if (artifact.projectId !== expected.projectId) return refuse('proof.projectId 与当前项目不一致');
  if (artifact.relativePath !== expected.expectedRelativePath) {
    return refuse(`proof.relativePath 期望 ${expected.expectedRelativePath}，实际 ${artifact.relativePath}`);
  }
  if (expected.episodeId && artifact.episodeId && artifact.episodeId !== expected.episodeId) {
    return refuse('proof.episodeId 与可信会话分集不一致');
  }
  if (file.absolutePath !== expected.expectedAbsolutePath)
    return refuse('proof 绝对路径与规范产物路径不一致');
  if (artifact.toolCallId.trim() === '') return refuse('proof 缺少 toolCallId');
  const isWritten = findArtifactWriteToolResult(expected.toolResults, artifact.toolCallId) !== undefined;
  if (!isWritten && !expected.trustedStoredProof) {
    return refuse('缺少与 proof.toolCallId 匹配的成功写入工具结果');
  }
  const onDisk = await sha256File(expected.expectedAbsolutePath).catch(() => undefined);
  if (!onDisk) return refuse('无法读取规范产物以校验 hash');
  // Results, sounds of the library and open windows write into a canvas at any time after the agent has.
  if (artifact.primitiveId === 'assetGraphBuilder') return { ok: true };
  return isSameHash(onDisk, file.sha256) ? { ok: true } : refuse('磁盘文件 hash 与 proof 不一致');
}
