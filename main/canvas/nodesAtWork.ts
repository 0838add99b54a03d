import { type Canvas, settleGenerating } from '../../common/canvas';
import { textOf } from '../../common/json';
import { belongsTo, type Place, placeFields } from '../../common/project';
import { UNFINISHED } from '../../common/tasks';
import { listNodesBeingOrdered, taskQueueService } from '../tasks';

/** Answers whether this machine makes something for a node, or is just ordering it; it is "yes" while nobody can tell. */
export function findNodesAtWork(place: Place): (nodeId: string) => boolean {
  if (!taskQueueService.isOpen) return () => true;
  const { projectId } = place;
  const tasks = [
    ...taskQueueService.getQueue({ projectId, status: UNFINISHED }),
    ...taskQueueService.tasksBeingTold,
  ];
  const here = [...tasks.map(({ args }) => args), ...listNodesBeingOrdered(projectId)].filter((node) =>
    belongsTo(placeFields(place), node),
  );
  const ids = new Set(here.flatMap(({ nodeId }) => textOf(nodeId) ?? []));
  return (nodeId) => ids.has(nodeId);
}

/**
 * The canvas without jobs that nobody here works on, as an older file or that of another machine tells of them: nothing would
 * ever end them. The file stays as it is, because the other machine still waits for its job.
 */
export function withoutLostJobs(place: Place, canvas: Canvas): Canvas {
  const nodes = settleGenerating(canvas.nodes, findNodesAtWork(place));
  return nodes === canvas.nodes ? canvas : { ...canvas, nodes };
}
