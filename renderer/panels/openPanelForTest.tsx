import { type CanvasNodeData, type CanvasNodeType, normalizeNodeData } from '../../common/canvas';
import { renderForTest } from '../renderForTest';
import { useCanvasStore } from '../stores';
import { NodePropertiesPanel } from './NodePropertiesPanel';

/** Opens the panel of the only node of a canvas, "n", as the right side of the window does. */
export async function openPanelForTest<Kind extends CanvasNodeType>(
  kind: Kind,
  data: Partial<CanvasNodeData[Kind]> = {},
) {
  const node = {
    id: 'n',
    type: kind,
    position: { x: 0, y: 0 },
    data: normalizeNodeData(kind, data),
    selected: true,
  };
  useCanvasStore.setState({ nodes: [node], edges: [], loadedProjectId: 'p', selectedNodeId: 'n' });
  const page = await renderForTest(<NodePropertiesPanel />);
  return {
    ...page,
    /** The node's data now. */
    data: () => useCanvasStore.getState().nodes[0]!.data as CanvasNodeData[Kind],
    /** The field with this name. */
    field(label: string): HTMLInputElement & HTMLTextAreaElement {
      const found = document.querySelector(`input[aria-label="${label}"], textarea[aria-label="${label}"]`);
      if (!found) throw new Error(`No field "${label}"`);
      return found as HTMLInputElement & HTMLTextAreaElement;
    },
  };
}
