import { create } from 'zustand';
import { getPipelineStages, type PipelineStage } from '../../common/pipeline';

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
  init: (projectId) => set({ projectId, hiddenIds: readHiddenIds(projectId) }),
  toggle(projectId, stageId) {
    const { hiddenIds } = get();
    const changed = hiddenIds.includes(stageId)
      ? hiddenIds.filter((id) => id !== stageId)
      : [...hiddenIds, stageId];
    set({ hiddenIds: changed });
    try {
      localStorage.setItem(keyOf(projectId), JSON.stringify(changed));
    } catch {
      // A full storage costs the choice at the next start, nothing else.
    }
  },
}));

function readHiddenIds(projectId: string): string[] {
  try {
    const ids: unknown = JSON.parse(localStorage.getItem(keyOf(projectId)) ?? '[]');
    return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
  } catch {
    return [];
  }
}

export function isStageHidden(stage: PipelineStage, hiddenIds: readonly string[] = []): boolean {
  return hiddenIds.includes(stage.stageId) === stage.showInPipeline;
}

export function visibleStages(kind?: string, hiddenIds: readonly string[] = []): PipelineStage[] {
  return getPipelineStages(kind).filter((stage) => !isStageHidden(stage, hiddenIds));
}
