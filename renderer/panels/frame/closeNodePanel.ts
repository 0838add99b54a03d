import { useProjectStore } from '../../stores';

/** The chat takes the place of what belongs to the canvas. */
export function closeNodePanel(): void {
  useProjectStore.getState().setRightPanelMode('chat');
}
