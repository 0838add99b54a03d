import { VUDEZI_BRIEF_FILE_NAME } from '../../../../common/breakdown';
import { parseJson } from '../../../../common/json';
import { getPlanArtifactSpec, type PlanPrimitiveId } from '../../../../common/storyboard';
import { readRegularText } from '../../../../platform/files';
import {
  isLeftToUser,
  readPlanArtifact,
  readProjectById,
  resolveSafePath,
  validatePlanStep,
} from '../../../projects';
import type { DelegationRun } from './DelegationRun';
import { attachFile, LONGEST_TEXT } from './texts';

/** The step whose document each is written from. */
const SOURCES: Partial<Record<PlanPrimitiveId, PlanPrimitiveId>> = {
  viralWriter: 'researcher',
  storyboardMaster: 'viralWriter',
  promptMaster: 'storyboardMaster',
  assetGraphBuilder: 'storyboardMaster',
};
/** Who works by the breakdown of a reference. The storyboard follows the script, which follows it already. */
const READERS_OF_BRIEF: readonly PlanPrimitiveId[] = ['researcher', 'viralWriter', 'assetGraphBuilder'];
/** Of the prompts the builder needs only to know which there are. */
const ENTRY = /^#### |label: GLOBAL/;

/** What a step is made from: its agent would else begin by reading it, in a call of its own. */
export async function describeSources(
  { projectId, episodeId }: Pick<DelegationRun, 'projectId' | 'episodeId'>,
  step: PlanPrimitiveId,
): Promise<string | undefined> {
  const read = async (source: PlanPrimitiveId | undefined) => {
    const fileName = source && getPlanArtifactSpec(source)?.fileName;
    const options = { episodeIdHint: episodeId };
    if (!fileName || !(await validatePlanStep(projectId, source, options)).ok) return undefined;
    const file = await readPlanArtifact(projectId, fileName, options);
    const { content = '' } = file;
    if (content.length > LONGEST_TEXT) return undefined;
    return { fileName, content, isHis: await isLeftToUser(projectId, fileName, file) };
  };
  const source = await read(SOURCES[step]);
  const prompts = step === 'assetGraphBuilder' ? await read('promptMaster') : undefined;
  const entries = prompts?.content.split('\n').filter((line) => ENTRY.test(line));
  const brief = READERS_OF_BRIEF.includes(step)
    ? await readBrief(projectId).catch(() => undefined)
    : undefined;
  const blocks = [brief, source].flatMap((file) => (file ? attachFile(file.fileName, file.content) : []));
  if (source?.isHis) blocks.push(`${source.fileName} 用户亲自改过：以它为准，章节不全也照它写。`);
  if (entries) blocks.push(`${prompts?.fileName} 的条目，不必再查：\n${entries.join('\n')}`);
  return blocks.length > 0 ? blocks.join('\n\n') : undefined;
}

/** The breakdown that a replication follows, without the blanks that only people need. */
async function readBrief(projectId: string) {
  const project = await readProjectById(projectId);
  if (project?.projectType !== 'viral-replicate') return undefined;
  const text = await readRegularText(resolveSafePath(projectId, VUDEZI_BRIEF_FILE_NAME));
  const content = JSON.stringify(parseJson(text));
  return content.length > LONGEST_TEXT ? undefined : { fileName: VUDEZI_BRIEF_FILE_NAME, content };
}
