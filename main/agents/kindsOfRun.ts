import type { RunKind } from '../../common/instructions';
import { isSeriesWorkspace } from '../../common/series';
import { ARTICLE_WORKFLOW } from '../../common/workflow';
import type { AgentTool, RequestContext, ToolMap } from '../../platform/agents';
import { projectTypeOrDefault } from '../instructions';
import { holdsSingleMedia, readProjectById } from '../projects';
import { findMissingKinds, getSettings, knownGatewaySource } from '../settings';
import { sfxCatalogService } from '../sounds';
import { findSearchServer, getContextWorkflowStep, TOOL_IDS } from '../tools';

/** What the agents of a run are told about, and given tools for. Nothing is known outside of a project. */
export async function kindsOfRun(requestContext: RequestContext): Promise<ReadonlySet<RunKind> | undefined> {
  const projectId = requestContext.text('projectId');
  const project = projectId && (await readProjectById(projectId));
  if (!project) return undefined;
  const kinds = new Set<RunKind>([projectTypeOrDefault(project.projectType)]);
  if (isSeriesWorkspace(project)) kinds.add('series');
  if (getContextWorkflowStep({ requestContext })?.workflowId !== ARTICLE_WORKFLOW) kinds.add('plan');
  if (await findSearchServer()) kinds.add('web-search');
  if (
    !requestContext.text('planScope') &&
    (await holdsSingleMedia(projectId, requestContext.text('episodeId')))
  ) {
    kinds.add('single-media');
  }
  // The account that gives the gateway gives the storage, too.
  if (knownGatewaySource() !== 'local') return kinds.add('storage');
  // Without it nobody speaks to the camera, and such a film is laid out like any other.
  kinds.add('no-storage').delete('talking-head');
  for (const kind of findMissingKinds(await getSettings())) {
    // The sounds of the library need no model.
    if (kind !== 'sfx' || (sfxCatalogService?.isEmpty ?? true)) kinds.add(`no-${kind}`);
  }
  return kinds;
}

/** In the other runs these would be read with every call, and used by none. */
const ONLY_FOR: Record<string, RunKind> = {
  [TOOL_IDS.confirmShortDramaAdaptation]: 'short-drama',
  [TOOL_IDS.patchVudeziBrief]: 'viral-replicate',
  [TOOL_IDS.webSearch]: 'web-search',
  // What an agent says in the run of an article is its file already.
  [TOOL_IDS.commitPlanArtifact]: 'plan',
};
/** The orchestrator is told to leave them to whoever builds the canvas; only single media it changes by itself. */
const OF_THE_BUILDER: readonly string[] = [
  TOOL_IDS.patchCanvasJson,
  TOOL_IDS.repairJsonFile,
  TOOL_IDS.readJsonErrorContext,
];
const WRITERS: readonly string[] = [TOOL_IDS.writeFile, TOOL_IDS.editFile];

export function selectToolsForKinds(
  agentId: string,
  tools: ToolMap,
  kinds: ReadonlySet<RunKind> | undefined,
): ToolMap {
  if (!kinds) return tools;
  const isWanted = ({ id }: AgentTool) => {
    if (agentId === 'orchestrator' && OF_THE_BUILDER.includes(id)) {
      return id === TOOL_IDS.patchCanvasJson && kinds.has('single-media');
    }
    if (WRITERS.includes(id)) return kinds.has('plan');
    const kind = ONLY_FOR[id];
    return !kind || kinds.has(kind);
  };
  return Object.fromEntries(Object.entries(tools).filter(([, tool]) => isWanted(tool)));
}
