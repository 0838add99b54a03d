import { useAvailability } from '../../panels';
import { useSettingsStore } from '../../stores';

/** Whether the gateway offers the one model that a tool works with; `missing` says what that means. */
export function useToolModel(id: string, missing: string) {
  const { isChecking, isAvailable } = useAvailability(async () => {
    const { availableModels, loadModels } = useSettingsStore.getState();
    if (!availableModels) await loadModels();
    const offered = useSettingsStore.getState().getModelsByType('video');
    return { available: offered.some((model) => model.id === id) };
  });
  return { id, isChecking, isAvailable, missing };
}

export type ToolModel = ReturnType<typeof useToolModel>;
