import { findStageByStageId, stepIdToStageId } from '../../../common/pipeline';
import { t } from '../../language';

/** Chats that belong to no stage. */
const OTHER_CHATS = [
  { stageId: 'canvas', icon: '◇', labelKey: 'sidebar.canvas' },
  { stageId: 'legacy', icon: '□', labelKey: 'settings.memory.session.legacy' },
];

/** How lists of chats name a stage, whose step's id will do as well; an unknown one stands for itself. */
export function stageDisplayInfo(id: string): { stageId: string; icon: string; label: string } {
  const chat = OTHER_CHATS.find(({ stageId }) => stageId === id) ?? findStageByStageId(stepIdToStageId(id));
  return chat
    ? { stageId: chat.stageId, icon: chat.icon, label: t(chat.labelKey) }
    : { stageId: id, icon: '?', label: id };
}
