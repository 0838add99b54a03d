import type { StageThreadEntry } from '../../../bridge';
import { findAgentId, findStageByAgentId } from '../../../common/pipeline';
import { stageDisplayInfo } from '../../stores';

const UUID = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}';
const AGENT_RESOURCE = new RegExp(`^${UUID}-(.+)$`, 'is');
const STAGE_RESOURCE = new RegExp(`^${UUID}_(.+)$`, 'is');
const WHOLE = new RegExp(`^${UUID}$`, 'i');
const BEGINNING = new RegExp(`^${UUID}`, 'i');

/** What a thread is called: by its title, else by the agent or the stage that its ids name. Nothing when they name none. */
export function deriveThreadTitle({
  id,
  resourceId,
  title,
  stageId,
}: Pick<StageThreadEntry, 'id' | 'resourceId' | 'title' | 'stageId'>): string | undefined {
  const given = title.trim();
  // A chat has the id of its stage for a title.
  if (given) return given === stageId ? stageName(given) : given;
  const agent = AGENT_RESOURCE.exec(resourceId)?.[1];
  if (agent) return agentName(agent);
  const slash = id.indexOf('/');
  if (slash > 0 && id.slice(0, slash) === resourceId && WHOLE.test(resourceId)) {
    const steps = id
      .slice(slash + 1)
      .split('/')
      .map(stepName)
      .filter(Boolean);
    // The director's own talk has the name of the director already.
    if (steps.length > 0) return [...new Set([agentName('orchestrator'), ...steps])].join(' · ');
  }
  const stage = STAGE_RESOURCE.exec(resourceId)?.[1];
  if (stage) return stageName(stage);
  return resourceId.endsWith('_canvas') || id.endsWith('_canvas') ? stageName('canvas') : undefined;
}

const stageName = (id: string) => stageDisplayInfo(id).label;

/** Agents are called like the stages that they work on. */
function agentName(name: string): string {
  const id = findAgentId(name);
  const stage = id && findStageByAgentId(id);
  return stage ? stageName(stage.stageId) : name;
}

/** Some ids say more behind the stage: "script-2", "topic:safe". */
function stepName(id: string): string {
  const [whole = ''] = id.split(':', 1);
  const [beginning = ''] = whole.split('-', 1);
  return [whole, beginning].map(stageName).find((name) => name !== whole && name !== beginning) ?? whole;
}

/** The project that a thread belongs to: the UUID its resource begins with, else what stands before its first "_". */
export function threadProjectKey(resourceId: string): string {
  return BEGINNING.exec(resourceId)?.[0] ?? resourceId.split('_', 1)[0]!;
}

/** "5b0e71c2…9f4a" */
export function shortKey(key: string): string {
  return key.length > 12 ? `${key.slice(0, 8)}…${key.slice(-4)}` : key;
}
