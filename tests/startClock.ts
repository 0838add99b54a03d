import type { TestWindow } from '../platform/desktop/testing';

export type Clock = () => Promise<number>;

/** Tells how long the page's thread has worked: time that other programs take from it does not count. */
export async function startClock(window: TestWindow): Promise<Clock> {
  const session = await window.page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
}
