import { useProjectStore } from './useProjectStore';

/** Calls back when somebody else has signed in, or nobody is any more. What a store keeps of one account ends there. */
export function onAccountChange(forget: () => void): void {
  useProjectStore.subscribe(({ accountUser: now }, { accountUser: before }) => {
    if (now?.id !== before?.id) forget();
  });
}
