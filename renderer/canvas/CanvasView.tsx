import { LayoutGrid } from 'lucide-react';
import { useDeferredValue, useEffect } from 'react';
import { useNavigate, useParams } from 'react-router';
import { findEpisode, isSeriesProject } from '../../common/series';
import { useTranslation } from '../language';
import { useCanvasStore, useProjectStore } from '../stores';
import { Button, EmptyState, Spinner } from '../widgets';
import { OpenCanvas } from './OpenCanvas';
import { createBlankCanvas, parseFromStoryboard } from './startCanvas';
import './canvas.css';

/** The canvas of the open project, or of the episode in view. */
export function CanvasView() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const project = useProjectStore((state) => state.activeProject);
  const routed = useParams().episodeId;
  const projectId = project?.id;
  // The page's address is right before the project's own memory of its episode is.
  const episodeId =
    project && isSeriesProject(project)
      ? (
          findEpisode(project, routed) ??
          findEpisode(project, project.activeEpisodeId) ??
          project.episodes?.[0]
        )?.id
      : undefined;
  const { loadCanvas, resetCanvas, refreshCanvas } = useCanvasStore.getState();
  useEffect(() => {
    if (projectId) void loadCanvas(projectId, episodeId);
    else resetCanvas();
  }, [projectId, episodeId, loadCanvas, resetCanvas]);

  const isShown = useCanvasStore(
    (canvas) => canvas.loadedProjectId === projectId && canvas.loadedEpisodeId === episodeId,
  );
  // Reading thousands of nodes and drawing the first are two pieces of work, with room for others between them.
  const isReady = useDeferredValue(isShown) && isShown;
  const error = useCanvasStore((canvas) => canvas.error);
  const loading = useCanvasStore((canvas) => canvas.loading);
  const isMissing = useCanvasStore((canvas) => canvas.hasCanvasFile === false && canvas.nodes.length === 0);

  if (!project) {
    return (
      <EmptyState icon={<LayoutGrid />} title={t('canvas.noProject')} text={t('canvas.noProjectDesc')} />
    );
  }
  if (error && !loading) {
    return (
      <EmptyState
        icon={<LayoutGrid />}
        title={t('canvas.unreadable')}
        text={t('canvas.unreadableDesc', { reason: error })}
        action={<Button onClick={() => void refreshCanvas()}>{t('canvas.refresh')}</Button>}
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
  if (isMissing) {
    return (
      <EmptyState
        icon={<LayoutGrid />}
        title={t('canvas.noCanvasFound')}
        text={t('canvas.noCanvasFoundDesc')}
        action={
          <div className="canvas-start">
            <Button size="main" onClick={() => void createBlankCanvas(project)}>
              {t('canvas.createBlankCanvas')}
            </Button>
            <Button size="main" tone="primary" onClick={() => void parseFromStoryboard(project, navigate)}>
              {t('canvas.parseFromStoryboard')}
            </Button>
          </div>
        }
      />
    );
  }
  return <OpenCanvas key={`${projectId}/${episodeId}`} place={`${projectId}/${episodeId}`} />;
}
