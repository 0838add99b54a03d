export interface ShellEvents {
  'app:navigateProject': { projectId: string };
  'app:onNavigateMemory': { tab: 'mediaTasks' };
  /** The program was asked to quit and waits for the answers to so many paid orders. */
  'app:onWaitingToQuit': { orders: number };
}
