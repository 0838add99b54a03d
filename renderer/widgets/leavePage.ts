import { useEffect, useRef } from 'react';

type Ask = (leave: () => void) => void;

/** Who holds words that would be gone with the page, the last to come at the end. */
const holders: { current: Ask }[] = [];

/** While something typed is not saved, the user is asked before the page is left; `ask` gets what leaves it. */
export function useLeaveQuestion(ask: Ask, isOn: boolean): void {
  const latest = useRef(ask);
  latest.current = ask;
  useEffect(() => {
    if (!isOn) return;
    holders.push(latest);
    return () => {
      holders.splice(holders.indexOf(latest), 1);
    };
  }, [isOn]);
}

/** The way out of whatever may hold typed words. */
export function leavePage(leave: () => void): void {
  const holder = holders.at(-1);
  if (holder) holder.current(leave);
  else leave();
}
