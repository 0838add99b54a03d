export interface ShellEvents {
  'app:navigateProject': { projectId: string };
  'app:onNavigateMemory': { tab: 'mediaTasks' };
}
