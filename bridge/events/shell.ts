export interface ShellEvents {
  'app:navigateProject': { projectId: string };
  /** For the main window: another one leads to a page that it does not have. */
  'app:onNavigate': { path: string };
  'app:onNavigateMemory': { tab: 'mediaTasks' };
  /** The program was asked to quit and waits for the answers to so many paid orders. */
  'app:onWaitingToQuit': { orders: number };
}
