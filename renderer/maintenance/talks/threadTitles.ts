import type { StageThreadEntry } from '../../../bridge';
import { findStageByStageId, stepIdToStageId } from '../../../common/pipeline';
import { t } from '../../language';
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
  if (agent) return agent;
  const slash = id.indexOf('/');
  if (slash > 0 && id.slice(0, slash) === resourceId && WHOLE.test(resourceId)) {
    const piece = id.slice(slash + 1).split('-', 1)[0];
    if (piece) return `orchestrator · ${piece}`;
  }
  const stage = STAGE_RESOURCE.exec(resourceId)?.[1];
  if (stage) return stageName(stage);
  return resourceId.endsWith('_canvas') || id.endsWith('_canvas') ? 'canvas' : undefined;
}

function stageName(id: string): string {
  if (id === 'canvas') return id;
  const stage = findStageByStageId(stepIdToStageId(id));
  return stage ? t(stage.labelKey) : stageDisplayInfo(id).label;
}

/** The project that a thread belongs to: the UUID its resource begins with, else what stands before its first "_". */
export function threadProjectKey(resourceId: string): string {
  return BEGINNING.exec(resourceId)?.[0] ?? resourceId.split('_', 1)[0]!;
}

/** "5b0e71c2…9f4a" */
export function shortKey(key: string): string {
  return key.length > 12 ? `${key.slice(0, 8)}…${key.slice(-4)}` : key;
}
