import { findStageByStageId, stepIdToStageId } from '../../../common/pipeline';

/** Chats that belong to no stage. */
const OTHER_CHATS = [
  { stageId: 'canvas', icon: '◇', label: 'Canvas' },
  { stageId: 'legacy', icon: '□', label: 'Legacy' },
];

/** How lists of chats name a stage, whose step's id will do as well; an unknown one stands for itself. */
export function stageDisplayInfo(id: string): { stageId: string; icon: string; label: string } {
  const other = OTHER_CHATS.find(({ stageId }) => stageId === id);
  const stage = findStageByStageId(stepIdToStageId(id));
  if (other) return other;
  return stage
    ? { stageId: stage.stageId, icon: stage.icon, label: stage.stepName }
    : { stageId: id, icon: '?', label: id };
}
