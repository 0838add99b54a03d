import { toSubAgentKey } from '../../../../common/pipeline';
import { isPlanPrimitive } from '../../../../common/storyboard';
import type { DelegationReport } from '../../../../platform/agents';
import { ARTIFACT_WRITE_TOOL_IDS, listSuccessfulToolNames, listWrittenFiles, TOOL_IDS } from '../../../tools';
import type { BegunDelegation, DelegationRun } from './DelegationRun';
import { readFilmPage } from './readFilmPage';

/** They leave something, also where plan and page stay as they are. */
const WRITERS: readonly string[] = [
  ...ARTIFACT_WRITE_TOOL_IDS,
  TOOL_IDS.writeFile,
  TOOL_IDS.editFile,
  TOOL_IDS.editingBackendExecute,
  TOOL_IDS.zeravuraruRender,
];

/** Whether an agent whose work is a file has left everything as it was, whatever it says of it. */
export async function changedNothing(
  run: Pick<DelegationRun, 'projectId' | 'episodeId'>,
  begun: BegunDelegation,
  { agentKey, toolResults }: DelegationReport,
): Promise<boolean> {
  const key = toSubAgentKey(agentKey);
  // The words of all others are their work.
  if (key !== 'videoEditor' && !isPlanPrimitive(key)) return false;
  if (listSuccessfulToolNames(toolResults).some((name) => WRITERS.includes(name))) return false;
  if ((await listWrittenFiles(run.projectId, toolResults)).length > 0) return false;
  return key !== 'videoEditor' || (await readFilmPage(run)) === begun.page;
}
