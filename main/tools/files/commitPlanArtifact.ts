import { readFile, writeFile } from 'node:fs/promises';
import { messageOf } from '../../../common/errors';
import { isBegunDocument } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import {
  EPISODE_PLAN_FILE_SET,
  getPlanMarkdownFileName,
  type PlanPrimitiveId,
} from '../../../common/storyboard';
import { putInPlace, withKeyedLock } from '../../../platform/files';
import { readEpisodeLine } from '../../instructions';
import {
  type PlaceFile,
  readProjectById,
  resolvePlanArtifactPath,
  textOfBytes,
  validatePlanDraft,
} from '../../projects';
import {
  type ArtifactWriteProof,
  buildArtifactWriteProof,
  hashFileIfExists,
  isSameHash,
  sha256Of,
} from '../proofs';
import { showStandingText } from './showStandingText';

export type PlanMarkdownPrimitive = Exclude<PlanPrimitiveId, 'assetGraphBuilder'>;

export interface PlanCommit {
  projectId: string;
  episodeId?: string;
  planExecutionId: string;
  toolCallId: string;
  primitiveId: PlanMarkdownPrimitive;
  content: string;
  /** The file as the agent last saw it; needed to replace one. */
  expectedSha256?: string;
  /** The content goes on where the last one of this execution ended: a long document does not fit into one answer of a model. */
  append?: boolean;
}

export interface PlanCommitResult {
  success: boolean;
  message: string;
  /** Relative to the project folder. */
  relativePath?: string;
  bytes?: number;
  sha256?: string;
  /** Of the file on the disk, when the commit was refused over it and the agent is shown all that it holds. */
  currentSha256?: string;
  currentBytes?: number;
  validationFeedback?: string;
  /** How a refused text can be completed, or what it would have replaced. */
  hint?: string;
  /** The file is not the one that the agent has seen. */
  conflict?: true;
  delegationProof?: ArtifactWriteProof;
}

class Conflict extends Error {}

/** What an execution has last sent of a document, whole or not. */
interface Draft {
  content: string;
  /** The file that it is to replace, or has become. */
  sha256: string | undefined;
}

/** The newest ones, by execution and file. */
const drafts = new Map<string, Draft>();
const MOST_DRAFTS = 20;

/** Puts a planning document in place, if it keeps its rules and nobody has changed the old one meanwhile. */
export async function commitPlanArtifact(commit: PlanCommit): Promise<PlanCommitResult> {
  const refuse = (message: string): PlanCommitResult => ({ success: false, message });
  const { projectId, episodeId, primitiveId } = commit;
  const fileName = getPlanMarkdownFileName(primitiveId);
  if (!fileName) return refuse(`不支持的 Markdown 规划 primitive: ${primitiveId}`);
  const project = await readProjectById(projectId);
  if (!project) return refuse(`项目不存在: ${projectId}`);
  const isPerEpisode = isSeriesWorkspace(project) && EPISODE_PLAN_FILE_SET.has(fileName);
  if (isPerEpisode && !episodeId) return refuse(`系列项目提交 ${fileName} 需要可信 episodeId`);
  const place = await resolvePlanArtifactPath(projectId, fileName, { episodeIdHint: episodeId });
  if (isPerEpisode && place.episodeId !== episodeId) {
    return refuse(`无法解析 ${fileName} 的分集路径（缺少 episode 身份）`);
  }
  const other = isPerEpisode && !commit.append && findOtherEpisode(commit.content, episodeId);
  if (other) {
    return refuse(
      `正文写明 episodeId: ${other}，而这次任务是 ${episodeId}：没有写入。内容是 ${other} 的，就不要提交，直接回复这一集还没做；内容确实是 ${episodeId} 的，才改正这一行再提交。`,
    );
  }
  // The editors save under the same lock.
  return withKeyedLock(place.absolutePath, async () => {
    const key = `${commit.planExecutionId}:${place.absolutePath}`;
    const begun = commit.append ? drafts.get(key) : undefined;
    if (commit.append && !begun) return refuse('没有可续写的内容：第一段请不带 append 提交');
    const content = begun ? joinParts(begun.content, commit.content) : commit.content;
    const expectedSha256 = commit.expectedSha256 ?? begun?.sha256;
    const result = await replaceArtifact({ ...commit, content, expectedSha256 }, project, place);
    const isIncomplete = result.validationFeedback !== undefined;
    // After another refusal the agent sends the same part again.
    if (!result.success && !isIncomplete) return result;
    drafts.delete(key);
    drafts.set(key, { content, sha256: result.success ? result.sha256 : expectedSha256 });
    const [oldest = ''] = drafts.keys();
    if (drafts.size > MOST_DRAFTS) drafts.delete(oldest);
    return isIncomplete ? { ...result, hint: KEPT } : result;
  });
}

const KEPT =
  '已提交的内容保留在内存中：若只是还没写完，请以 append: true 接着提交后面的部分；否则请重新提交完整正文';

/** The episode that a document names in its header, when it is not the one of the run. */
function findOtherEpisode(content: string, episodeId: string | undefined): string | undefined {
  const [header = ''] = content.split(/^##\s/m, 1);
  const named = readEpisodeLine(header);
  return episodeId && named.includes(episodeId) ? undefined : named[0];
}

function joinParts(before: string, next: string): string {
  return before.endsWith('\n') || next.startsWith('\n') ? before + next : `${before}\n${next}`;
}

async function replaceArtifact(
  commit: PlanCommit,
  project: ProjectRecord,
  place: PlaceFile,
): Promise<PlanCommitResult> {
  const { primitiveId, content, expectedSha256 } = commit;
  const { absolutePath, relativePath } = place;
  const refuse = (message: string, more: Partial<PlanCommitResult> = {}): PlanCommitResult => ({
    success: false,
    message,
    relativePath,
    ...more,
  });

  /** The hash of a text that he has not read would let the agent write over it. */
  const refuseToReplace = async (message: string) => {
    const bytes = await readFile(absolutePath);
    const { isWhole, words } = showStandingText(textOfBytes(bytes));
    const current = { currentBytes: bytes.length, ...(isWhole && { currentSha256: sha256Of(bytes) }) };
    return refuse(message, { conflict: true, hint: words, ...current });
  };

  const before = await hashFileIfExists(absolutePath);
  if (before && !expectedSha256 && isBegunDocument(await readFile(absolutePath, 'utf8'))) {
    return refuseToReplace('文件已存在，替换须提供 expectedSha256');
  }
  if (before && expectedSha256 && !isSameHash(before, expectedSha256)) {
    return refuseToReplace('expectedSha256 与磁盘不一致');
  }

  const check = (text: string) =>
    validatePlanDraft(project, primitiveId, text, { episodeIdHint: place.episodeId });
  const verdict = await check(content);
  if (!verdict.ok) {
    const validationFeedback = verdict.feedback;
    return refuse('候选内容未通过语义校验，未修改磁盘文件', { validationFeedback });
  }

  try {
    await putInPlace(absolutePath, async (temporary) => {
      await writeFile(temporary, content);
      // Programs other than ours know no lock.
      const now = await hashFileIfExists(absolutePath);
      if (!now || now === before) return;
      throw new Conflict(before ? '并发写入冲突：文件刚被改过' : '并发创建冲突：目标文件已出现');
    });
  } catch (error) {
    if (error instanceof Conflict) return refuseToReplace(error.message);
    return refuse(`原子写入失败: ${messageOf(error)}`);
  }

  let written: Buffer;
  try {
    written = await readFile(absolutePath);
  } catch (error) {
    return refuse(`写入后读取失败: ${messageOf(error)}`);
  }
  const second = await check(written.toString('utf8'));
  if (!second.ok) return refuse('写入后二次校验失败', { validationFeedback: second.feedback });

  const done = { success: true, relativePath, bytes: written.length, sha256: sha256Of(written) };
  if (done.sha256 === before) {
    return { ...done, message: `${relativePath} 内容未变化，未生成完成 proof` };
  }
  const message = `已提交 ${relativePath}（${done.bytes} 字节）`;
  return { ...done, message, delegationProof: proveCommit(commit, place, done, before) };
}

function proveCommit(
  { projectId, primitiveId, planExecutionId, toolCallId }: PlanCommit,
  { absolutePath, relativePath, episodeId }: PlaceFile,
  { sha256, bytes }: { sha256: string; bytes: number },
  beforeSha256: string | undefined,
): ArtifactWriteProof {
  return buildArtifactWriteProof({
    operation: beforeSha256 ? 'replace' : 'create',
    absolutePath,
    sha256,
    beforeSha256,
    artifact: {
      primitiveId,
      projectId,
      ...(episodeId && { episodeId }),
      relativePath,
      bytes,
      runId: planExecutionId,
      toolCallId,
      validatorId: 'validateDelegationContent',
    },
  });
}
