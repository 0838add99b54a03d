import type { CanvasNode } from '../../../common/canvas';
import { textOf } from '../../../common/json';
import type { MediaTaskItem } from '../../../common/tasks';
import { taskName } from '../../frame';

/** What the node of a task is called: on the open canvas, else by the task itself, else by its id. */
export function mediaTaskNodeLabel(
  task: Pick<MediaTaskItem, 'nodeId' | 'projectId' | 'label' | 'queueType'>,
  nodes: readonly Pick<CanvasNode, 'id' | 'data'>[],
  activeProjectId: string | undefined,
): string {
  const { nodeId, projectId } = task;
  if (!nodeId) return '—';
  const node = projectId === activeProjectId ? nodes.find(({ id }) => id === nodeId) : undefined;
  const names = [textOf(node?.data.label), taskName(task)];
  return names.find((name) => name?.trim()) ?? (nodeId.length > 12 ? `${nodeId.slice(0, 8)}…` : nodeId);
}

/** "03/05 14:07" */
export function formatMonthDayTime(time: number): string {
  const date = new Date(time);
  const pair = (parts: number[], between: string) =>
    parts.map((part) => String(part).padStart(2, '0')).join(between);
  return `${pair([date.getMonth() + 1, date.getDate()], '/')} ${pair([date.getHours(), date.getMinutes()], ':')}`;
}
