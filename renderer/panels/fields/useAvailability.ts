import { useLoaded } from '../../stores';

/** Whether the gateway offers the one model that a panel works with. It is asked once for each panel. */
export function useAvailability(check: () => Promise<{ available: boolean; error?: string }>) {
  const answer = useLoaded('model', check);
  const isAvailable = answer.state === 'ready' && answer.value.available;
  return {
    isChecking: answer.state === 'loading',
    isAvailable,
    /** Why not, where that is known. */
    error: answer.state === 'ready' ? answer.value.error : undefined,
  };
}
