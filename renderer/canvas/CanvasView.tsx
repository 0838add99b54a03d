/*
 * Chooses what stands in the place of a canvas: a hint without a project, an error with ways out,
 * a spinner, or the canvas itself. An effect asks the store to load whatever the place names, and
 * the store's loaded ids then tell when that canvas has arrived. The checks run in a fixed order,
 * so an error wins over a canvas that is already loaded.
 */
import { LayoutGrid } from 'lucide-react';
import { useDeferredValue, useEffect } from 'react';
import { useNavigate } from 'react-router';
import { episodeOf, type Place, placeKey } from '../../common/project';
import { useTranslation } from '../language';
import { projectRoutes, sayInChat, useCanvasStore, usePlace, useProjectStore } from '../stores';
import { Button, EmptyState, Spinner } from '../widgets';
import { OpenCanvas } from './OpenCanvas';
import './canvas.css';

/** The canvas of a place: the page of an episode names its own, before the project's memory of it is right. */
export function CanvasView(props: { place?: Place }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const project = useProjectStore((state) => state.activeProject);
  const open = usePlace();
  const place = props.place ?? open;
  const projectId = place?.projectId;
  const episodeId = place && episodeOf(place);
  const { loadCanvas, resetCanvas, refreshCanvas } = useCanvasStore.getState();
  // Depends on the two ids and not on the place object, so a new object for the same place loads
  // nothing again.
  useEffect(() => {
    if (projectId) void loadCanvas(projectId, episodeId);
    else resetCanvas();
  }, [projectId, episodeId, loadCanvas, resetCanvas]);

  // Both ids must match: after a change of episode the store still holds the former canvas, which
  // must not be drawn under the new place. Turning false counts at once, while turning true waits
  // for the deferred pass.
  const isShown = useCanvasStore(
    (canvas) => canvas.loadedProjectId === projectId && canvas.loadedEpisodeId === episodeId,
  );
  // Reading thousands of nodes and drawing the first are two pieces of work, with room for others between them.
  const isReady = useDeferredValue(isShown) && isShown;
  const error = useCanvasStore((canvas) => canvas.error);
  const loading = useCanvasStore((canvas) => canvas.loading);

  function askRepair(): void {
    if (!project) return;
    sayInChat(t('canvas.repairWish'));
    navigate(projectRoutes.overview(project.id));
  }

  if (!project || !place) {
    return (
      <EmptyState icon={<LayoutGrid />} title={t('canvas.noProject')} text={t('canvas.noProjectDesc')} />
    );
  }
  // While a load is running an earlier error is held back, and the spinner or the canvas shows
  // instead.
  if (error && !loading) {
    return (
      <EmptyState
        icon={<LayoutGrid />}
        title={t('canvas.unreadable')}
        text={t('canvas.unreadableDesc', { reason: error })}
        action={
          <div className="canvas-start">
            <Button size="main" onClick={() => void refreshCanvas()}>
              {t('canvas.refresh')}
            </Button>
            <Button size="main" tone="primary" onClick={askRepair}>
              {t('canvas.askRepair')}
            </Button>
          </div>
        }
      />
    );
  }
  if (!isReady) {
    return (
      <div className="canvas-view">
        <Spinner label={t('canvas.loading')} />
      </div>
    );
  }
  // The key mounts everything anew for another place, so an open delete question or the graph
  // widget's position is not carried over.
  return <OpenCanvas key={placeKey(place)} place={placeKey(place)} />;
}
