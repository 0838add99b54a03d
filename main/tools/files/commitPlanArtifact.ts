import { isSeriesWorkspace } from '../../../common/series';
import { EPISODE_PLAN_FILE_SET, getPlanMarkdownFileName } from '../../../common/storyboard';
import { withKeyedLock } from '../../../platform/files';
import { readEpisodeLine } from '../../instructions';
import { readProjectById, resolvePlanArtifactPath } from '../../projects';
import { tellNewerLines } from './briefedFiles';
import { findPlanDraft, keepPlanDraft, type PlanDraft } from './planDrafts';
import { type PlanCommit, type PlanCommitResult, refuseStale, replaceArtifact } from './replaceArtifact';

/** Takes what an agent sends of a planning document: all of it, or a part. Only a whole text takes the place of the file. */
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
  // The editors save under the same lock.
  return withKeyedLock(place.absolutePath, async () => {
    const { planExecutionId, more } = commit;
    const known = findPlanDraft(planExecutionId, place.absolutePath);
    const goesOn = commit.append || isConfirmation(commit) || forgetsAppend(commit, known);
    const begun = goesOn ? known : undefined;
    if (goesOn && !begun) return refuse('没有可续写的内容：第一段请不带 append 提交，它会替换整个文件');
    const other = isPerEpisode && !begun && findOtherEpisode(commit.content, episodeId);
    if (other) {
      return refuse(
        `正文写明 episodeId: ${other}，而这次任务是 ${episodeId}：没有写入。内容是 ${other} 的，就不要提交，直接回复这一集还没做；内容确实是 ${episodeId} 的，才改正这一行再提交。`,
      );
    }
    const content = begun ? joinParts(begun.content, commit.content) : commit.content;
    const whole = { ...commit, content, expectedSha256: commit.expectedSha256 ?? begun?.sha256 };
    const keep = (draft: Partial<PlanDraft>) =>
      keepPlanDraft(planExecutionId, place.absolutePath, { content, sha256: whole.expectedSha256, ...draft });
    if (more) {
      const refusal = await refuseStale(whole, place);
      if (refusal) return refusal;
      keep({ isOpen: true });
      return {
        success: true,
        message: `已收下，共 ${content.length} 个字符。${place.relativePath} ${UNTIL_LAST}`,
      };
    }

    // What he has not been told of he has not confirmed.
    const mayLose = (shots: string[]) =>
      (!begun || isConfirmation(commit)) && shots.every((id) => known?.lostShots?.includes(id));
    const isLeft = begun?.lostShots !== undefined;
    const result = await replaceArtifact(whole, project, place, { mayLose, isLeft });
    const isIncomplete = result.validationFeedback !== undefined;
    // After another refusal the agent sends the same part again.
    if (!result.success && !isIncomplete && !result.lostShots) return result;
    keep({ ...(result.success && { sha256: result.sha256 }), lostShots: result.lostShots });
    if (isIncomplete) return { ...result, hint: KEPT };
    return result.success ? { ...result, ...(await tellNewerLines(planExecutionId)) } : result;
  });
}

const KEPT =
  '已提交的内容保留在内存中：若只是还没写完，请以 append: true 接着提交后面的部分；否则请重新提交完整正文';
const UNTIL_LAST = '还没有改：以 append: true 接着提交，最后一段不带 more。';

/** Nothing is added to what was kept: the agent stands by it. */
const isConfirmation = ({ content }: PlanCommit) => content.trim() === '';

/** The next part after an open one. A text that is begun anew has its heading once more. */
function forgetsAppend({ content }: PlanCommit, known: PlanDraft | undefined): boolean {
  const [first = ''] = content.trimStart().split('\n', 1);
  return (
    Boolean(known?.isOpen) && !/^(?:# |---)/.test(first) && !known?.content.trimStart().startsWith(first)
  );
}

/** The episode that a document names in its header, when it is not the one of the run. */
function findOtherEpisode(content: string, episodeId: string | undefined): string | undefined {
  const [header = ''] = content.split(/^##\s/m, 1);
  const named = readEpisodeLine(header);
  return episodeId && named.includes(episodeId) ? undefined : named[0];
}

function joinParts(before: string, next: string): string {
  if (next.trim() === '') return before;
  return before.endsWith('\n') || next.startsWith('\n') ? before + next : `${before}\n${next}`;
}
