/*
 * Offers a blank canvas or one made from the storyboard when there are no nodes to show. Both
 * buttons hand the active project to a function of startCanvas, and the storyboard one also gets
 * the means to change the page. The same buttons appear in two settings: under a full notice when
 * the canvas has no file, or under a short hint.
 */
import { LayoutGrid } from 'lucide-react';
import { useNavigate } from 'react-router';
import { useTranslation } from '../language';
import { useCanvasStore, useProjectStore } from '../stores';
import { Button, EmptyState } from '../widgets';
import { createBlankCanvas, parseFromStoryboard } from './startCanvas';

/** Two ways to begin, over a canvas without nodes: beside the buttons its menu is there as always. */
export function EmptyCanvas() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const project = useProjectStore((state) => state.activeProject);
  // Compared with false itself, so a value that is not yet set does not count as a missing file.
  const isMissing = useCanvasStore((canvas) => canvas.hasCanvasFile === false);
  if (!project) return null;
  const start = (
    <div className="canvas-start">
      <Button size="main" onClick={() => void createBlankCanvas(project)}>
        {t('canvas.createBlankCanvas')}
      </Button>
      <Button size="main" tone="primary" onClick={() => void parseFromStoryboard(project, navigate)}>
        {t('canvas.parseFromStoryboard')}
      </Button>
    </div>
  );
  return (
    <div className="canvas-empty">
      {isMissing ? (
        <EmptyState
          icon={<LayoutGrid />}
          title={t('canvas.noCanvasFound')}
          text={t('canvas.noCanvasFoundDesc')}
          action={start}
        />
      ) : (
        <>
          <p>{t('canvas.emptyHint')}</p>
          {start}
        </>
      )}
    </div>
  );
}
