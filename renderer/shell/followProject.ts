import { useProjectStore } from '../stores';

/** Agents name the episodes of a series in its record: they bear their titles as soon as they have them. */
export function followProject(): void {
  globalThis.appBridge?.file.onFileChanged(['project'], ({ projectId }) => {
    const { activeProject, readProjectAgain } = useProjectStore.getState();
    if (activeProject?.id === projectId) void readProjectAgain(projectId);
  });
}
