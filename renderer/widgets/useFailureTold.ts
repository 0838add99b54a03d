import { useIsMounted } from './useIsMounted';
import { useToastStore } from './useToastStore';

/** Says why something came to nothing, for work that takes its time: once its place was left, in a notice. */
export function useFailureTold(tellHere: (reason: string) => void): (reason: string) => void {
  const isMounted = useIsMounted();
  return (reason) => {
    if (isMounted.current) tellHere(reason);
    else useToastStore.getState().addToast({ message: reason });
  };
}
