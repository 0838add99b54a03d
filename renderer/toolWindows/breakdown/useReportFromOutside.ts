import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { isVudeziRunning, useVudeziRunStore } from '../../stores';

/**
 * Shows the reports that other windows and notices ask for, the first one by the window's own address. While a run goes
 * on here they wait: its end opens none by itself, since it brings a report of its own.
 */
export function useReportFromOutside(
  first: string | null,
  onOpened: () => void,
  onError: (reason: string) => void,
) {
  const [waiting, setWaiting] = useState<string>();
  const isFree = useVudeziRunStore(({ status }) => status === 'idle');

  const latest = useRef(open);
  latest.current = open;
  function open(taskId: string): void {
    if (isVudeziRunning(useVudeziRunStore.getState())) {
      setWaiting(taskId);
      return;
    }
    setWaiting(undefined);
    onError('');
    useVudeziRunStore
      .getState()
      .loadReportByTaskId(taskId)
      .then(onOpened, (reason) => onError(messageOf(reason, t('vudezi.reportFailed'))));
  }

  useEffect(() => {
    if (first?.trim()) latest.current(first);
    return appBridge.vudezi.onOpenReport(({ taskId }) => latest.current(taskId));
  }, [first]);

  // Cancelled: there is nothing here to keep.
  useEffect(() => {
    if (isFree && waiting) latest.current(waiting);
  }, [isFree, waiting]);

  return { isWaiting: waiting !== undefined, open: () => waiting && open(waiting) };
}
