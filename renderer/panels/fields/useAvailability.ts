import { useLoaded, useSettingsStore } from '../../stores';

/** Whether the gateway offers the one model that a panel works with; asked again when its list of models is another one. */
export function useAvailability(check: () => Promise<{ available: boolean; error?: string }>) {
  const models = useSettingsStore((settings) => settings.availableModels);
  const answer = useLoaded('model', check, models);
  const isAvailable = answer.state === 'ready' && answer.value.available;
  return {
    isChecking: answer.state === 'loading',
    isAvailable,
    /** Why not, where that is known. */
    error: answer.state === 'ready' ? answer.value.error : undefined,
  };
}
