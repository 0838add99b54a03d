import type { CanvasNode } from '../../../common/canvas';
import { textOf } from '../../../common/json';
import type { MediaTaskItem } from '../../../common/tasks';
import { taskName } from '../../frame';
import { formatClockTime, formatDateYmd } from '../../stores';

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
  return `${formatDateYmd(time).slice(5).replace('-', '/')} ${formatClockTime(time)}`;
}
