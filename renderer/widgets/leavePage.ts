import { useEffect, useState } from 'react';

type Leave = () => void;

/** Those who hold words that would be gone with the page, the last to come at the end. */
const holders: ((leave: Leave) => void)[] = [];

/**
 * While something typed is not saved, the user is asked before the page is left. Answers the way out that he wanted to take,
 * for as long as he is asked, and what takes the question back.
 */
export function useLeaveQuestion(isOn: boolean): [leave: Leave | undefined, stay: () => void] {
  const [leave, setLeave] = useState<Leave>();
  useEffect(() => {
    if (!isOn) return;
    const ask = (wanted: Leave) =>
      setLeave(() => () => {
        // It may lead to this very page.
        setLeave(undefined);
        wanted();
      });
    holders.push(ask);
    return () => {
      holders.splice(holders.indexOf(ask), 1);
    };
  }, [isOn]);
  return [leave, () => setLeave(undefined)];
}

/** The way out of whatever may hold typed words. */
export function leavePage(leave: Leave): void {
  const ask = holders.at(-1);
  if (ask) ask(leave);
  else leave();
}
