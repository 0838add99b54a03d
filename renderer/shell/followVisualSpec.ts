import { readVisualSpec, useProjectStore } from '../stores';

/** An agent may change the look of the open project: the next pictures follow it, whoever has set it. */
export function followVisualSpec(): void {
  globalThis.appBridge?.file.onFileChanged(['documents'], async ({ projectId }) => {
    const isOpen = () => useProjectStore.getState().activeProject?.id === projectId;
    if (!isOpen()) return;
    const spec = await readVisualSpec(projectId);
    const { visualSpec, setVisualSpec } = useProjectStore.getState();
    if (spec && isOpen() && spec.updatedAt !== visualSpec?.updatedAt) setVisualSpec(spec);
  });
}
