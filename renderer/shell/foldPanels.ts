import { fitPanels, usePipelineStore, useProjectStore } from '../stores';

/** In a lower window the cards of the stages would take half the page. */
const LEAST_HEIGHT = 560;

/** Keeps room for the page between the panels, however small the window becomes; answers how to stop. */
export function foldPanels(): () => void {
  /** Whether the stages had their cards before the window became low; nothing while it is high enough. */
  let hadCards: boolean | undefined;

  function keepRoom() {
    useProjectStore.setState((state) => fitPanels(state, window.innerWidth));
    const { pipelineExpanded, setPipelineExpanded } = usePipelineStore.getState();
    if (window.innerHeight < LEAST_HEIGHT) {
      if (hadCards !== undefined) return;
      hadCards = pipelineExpanded;
      setPipelineExpanded(false);
    } else if (hadCards !== undefined) {
      setPipelineExpanded(hadCards || pipelineExpanded);
      hadCards = undefined;
    }
  }
  keepRoom();
  window.addEventListener('resize', keepRoom);
  // The open one may leave no room for the other.
  const stopFollowing = useProjectStore.subscribe(({ sidebarCollapsed }, before) => {
    if (sidebarCollapsed !== before.sidebarCollapsed) keepRoom();
  });
  return () => {
    window.removeEventListener('resize', keepRoom);
    stopFollowing();
  };
}
