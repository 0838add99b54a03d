import type { ForNode } from '../../common/canvas';
import { GENERATION_KINDS, isToolProject, type MediaTaskType } from '../../common/generation';

/** What the arguments of a task tell of the node, or the tool window, that ordered it. */
export function placeArgs(
  type: MediaTaskType,
  ask: { projectId: string; nodeId?: string; episodeId?: string } & Partial<ForNode>,
) {
  return {
    projectId: ask.projectId,
    nodeId: ask.nodeId ?? '',
    episodeId: ask.episodeId,
    label: ask.label ?? GENERATION_KINDS[type].label,
    orderedFrom: ask.orderedFrom,
    source: isToolProject(ask.projectId) ? 'tool' : 'canvas',
  };
}
