import { readFile, writeFile } from 'node:fs/promises';
import { messageOf } from '../../../common/errors';
import { isBegunDocument } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { getPlanMarkdownFileName, type PlanPrimitiveId } from '../../../common/storyboard';
import { putInPlace, readTextIfThere } from '../../../platform/files';
import { findLostShots, measureStoryboard } from '../../canvas';
import { type PlaceFile, textOfBytes, validatePlanDraft } from '../../projects';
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
  /** Other parts follow: until the last one has come, the file stays as it is. */
  more?: boolean;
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
  /** Of the file as it stands, which the text leaves out. */
  lostShots?: string[];
  /** Of the files that it was made from: what the user has changed meanwhile. */
  newerLines?: string;
  /** How a refused text can be completed, or what it would have replaced. */
  hint?: string;
  /** The file is not the one that the agent has seen. */
  conflict?: true;
  delegationProof?: ArtifactWriteProof;
}

class Conflict extends Error {}

const refusePlace = (place: PlaceFile, message: string, more: Partial<PlanCommitResult> = {}) => ({
  success: false,
  message,
  relativePath: place.relativePath,
  ...more,
});

/** The hash of a text that he has not read would let the agent write over it. */
async function refuseToReplace(place: PlaceFile, message: string): Promise<PlanCommitResult> {
  const bytes = await readFile(place.absolutePath);
  const { isWhole, words } = showStandingText(textOfBytes(bytes));
  const current = { currentBytes: bytes.length, ...(isWhole && { currentSha256: sha256Of(bytes) }) };
  return refusePlace(place, message, { conflict: true, hint: words, ...current });
}

/** Unless the agent knows the file as it stands. */
export async function refuseStale(
  { expectedSha256 }: PlanCommit,
  place: PlaceFile,
): Promise<PlanCommitResult | undefined> {
  const before = await hashFileIfExists(place.absolutePath);
  if (!before) return undefined;
  if (expectedSha256) {
    const isSeen = isSameHash(before, expectedSha256);
    return isSeen ? undefined : refuseToReplace(place, 'expectedSha256 与磁盘不一致');
  }
  const isBegun = isBegunDocument(await readFile(place.absolutePath, 'utf8'));
  return isBegun ? refuseToReplace(place, '文件已存在，替换须提供 expectedSha256') : undefined;
}

export interface LossRules {
  /** Whether the agent knows that these shots go. */
  mayLose(shots: string[]): boolean;
  /** He has been told of shots that are missing, and goes on: each that still is counts. */
  isLeft: boolean;
}

const LOST =
  '提交的内容保留着。确实不要这些镜头：以 append: true 提交空的 content。还没写完：以 append: true 接着提交。只交了改动的部分：提交完整正文。';

async function refuseLoss(
  { projectId, primitiveId, content }: PlanCommit,
  place: PlaceFile,
  { mayLose, isLeft }: LossRules,
): Promise<PlanCommitResult | undefined> {
  const before = (await readTextIfThere(place.absolutePath)) ?? '';
  const film = { projectId, episodeId: place.episodeId };
  const texts = { before, next: content };
  const { lost, isOdd } = await findLostShots(film, getPlanMarkdownFileName(primitiveId) ?? '', texts);
  if (lost.length === 0 || !(isOdd || isLeft) || mayLose(lost)) return undefined;
  const message = `没有写入：文件里原有的镜头 ${lost.join('、')} 会丢掉`;
  return refusePlace(place, message, { lostShots: lost, hint: LOST });
}

/** Puts the text of a whole document in place of its file, if it keeps its rules and nobody has changed that meanwhile. */
export async function replaceArtifact(
  commit: PlanCommit,
  project: ProjectRecord,
  place: PlaceFile,
  loss: LossRules,
): Promise<PlanCommitResult> {
  const { primitiveId, content } = commit;
  const { absolutePath, relativePath } = place;
  const refuse = (message: string, more?: Partial<PlanCommitResult>) => refusePlace(place, message, more);
  const before = await hashFileIfExists(absolutePath);
  const stale = await refuseStale(commit, place);
  if (stale) return stale;

  const check = (text: string) =>
    validatePlanDraft(project, primitiveId, text, { episodeIdHint: place.episodeId });
  const verdict = await check(content);
  if (!verdict.ok) {
    const validationFeedback = verdict.feedback;
    return refuse('候选内容未通过语义校验，未修改磁盘文件', { validationFeedback });
  }
  const lossy = await refuseLoss(commit, place, loss);
  if (lossy) return lossy;

  try {
    await putInPlace(absolutePath, async (temporary) => {
      await writeFile(temporary, content);
      // Programs other than ours know no lock.
      const now = await hashFileIfExists(absolutePath);
      if (!now || now === before) return;
      throw new Conflict(before ? '并发写入冲突：文件刚被改过' : '并发创建冲突：目标文件已出现');
    });
  } catch (error) {
    if (error instanceof Conflict) return refuseToReplace(place, error.message);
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
  const message = `已提交 ${relativePath}（${done.bytes} 字节）${primitiveId === 'storyboardMaster' ? tellLength(content) : ''}`;
  return { ...done, message, delegationProof: proveCommit(commit, place, done, before) };
}

/** What the program has read of a storyboard: its agent then sees what it has not. */
function tellLength(storyboard: string): string {
  const { shots, seconds, told } = measureStoryboard(storyboard);
  if (shots === 0) return '：没有读到镜头，Shot List 的表头要有 Shot ID 列';
  const read = `：${shots} 个镜头${seconds > 0 ? `，共 ${seconds} 秒` : ''}`;
  return told ? `${read}，而 Duration 写的是 ${told}` : read;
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
