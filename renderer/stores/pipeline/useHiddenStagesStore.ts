import { create } from 'zustand';
import { getPipelineStages, type PipelineStage } from '../../../common/pipeline';
import { readStoredIds, storeIds } from '../storedTexts';

interface HiddenStages {
  projectId: string | null;
  /** The stages that are shown or hidden otherwise than their kind says. */
  hiddenIds: string[];
  /** Reads what was chosen for a project. */
  init(projectId: string): void;
  toggle(projectId: string, stageId: string): void;
}

const keyOf = (projectId: string) => `pipeline:hidden_stages:${projectId}`;

/** Which stages the user wants to see in the pipeline of a project. */
export const useHiddenStagesStore = create<HiddenStages>()((set, get) => ({
  projectId: null,
  hiddenIds: [],
  init: (projectId) => set({ projectId, hiddenIds: readStoredIds(keyOf(projectId)) }),
  toggle(projectId, stageId) {
    const { hiddenIds } = get();
    const changed = hiddenIds.includes(stageId)
      ? hiddenIds.filter((id) => id !== stageId)
      : [...hiddenIds, stageId];
    set({ hiddenIds: changed });
    storeIds(keyOf(projectId), changed);
  },
}));

export function isStageHidden(stage: PipelineStage, hiddenIds: readonly string[] = []): boolean {
  return hiddenIds.includes(stage.stageId) === stage.showInPipeline;
}

export function visibleStages(kind?: string, hiddenIds: readonly string[] = []): PipelineStage[] {
  return getPipelineStages(kind).filter((stage) => !isStageHidden(stage, hiddenIds));
}

/** The stages whose agents have a chat of their own. */
export function chatStageList(kind?: string, hiddenIds: readonly string[] = []): PipelineStage[] {
  return visibleStages(kind, hiddenIds).filter(({ stageId }) => stageId !== 'topic');
}
