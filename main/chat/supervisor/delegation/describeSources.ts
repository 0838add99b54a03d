import { getPlanArtifactSpec, type PlanPrimitiveId } from '../../../../common/storyboard';
import { readPlanArtifact, validatePlanStep } from '../../../projects';
import type { DelegationRun } from './DelegationRun';
import { encloseFile, LONGEST_TEXT } from './texts';

/** The step whose document each is written from. */
const SOURCES: Partial<Record<PlanPrimitiveId, PlanPrimitiveId>> = {
  viralWriter: 'researcher',
  storyboardMaster: 'viralWriter',
  promptMaster: 'storyboardMaster',
  assetGraphBuilder: 'storyboardMaster',
};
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
    const { content = '' } = await readPlanArtifact(projectId, fileName, options);
    return content.length > LONGEST_TEXT ? undefined : { fileName, content };
  };
  const source = await read(SOURCES[step]);
  const prompts = step === 'assetGraphBuilder' ? await read('promptMaster') : undefined;
  const entries = prompts?.content.split('\n').filter((line) => ENTRY.test(line));
  const blocks = [
    source && `${source.fileName} 的全文在下面，不必再读：\n${encloseFile(source.fileName, source.content)}`,
    entries && `${prompts?.fileName} 的条目，不必再查：\n${entries.join('\n')}`,
  ].filter(Boolean);
  return blocks.length > 0 ? blocks.join('\n\n') : undefined;
}
