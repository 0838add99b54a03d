/*
 * Gives the graph three buttons: closer, farther and everything in sight. It moves the widget
 * through its hook and so must stand under a ReactFlowProvider, as it does in both the editable
 * and the read-only canvas. Both zoom steps share the MOVE options.
 */
import { useReactFlow } from '@xyflow/react';
import { Maximize, Minus, Plus } from 'lucide-react';
import { useTranslation } from '../language';
import { IconButton } from '../widgets';
import { MOVE, useShowAll } from './useShowAll';

export function CanvasZoom() {
  const { t } = useTranslation();
  const { zoomIn, zoomOut } = useReactFlow();
  const showAll = useShowAll();
  return (
    <div className="canvas-zoom">
      <IconButton className="canvas-dock-button" label={t('canvas.zoomIn')} onClick={() => void zoomIn(MOVE)}>
        <Plus />
      </IconButton>
      <IconButton
        className="canvas-dock-button"
        label={t('canvas.zoomOut')}
        onClick={() => void zoomOut(MOVE)}
      >
        <Minus />
      </IconButton>
      <IconButton className="canvas-dock-button" label={t('canvas.fit')} onClick={showAll}>
        <Maximize />
      </IconButton>
    </div>
  );
}
