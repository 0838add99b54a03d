import { useReactFlow, useStoreApi } from '@xyflow/react';
import { Maximize, Minus, Plus } from 'lucide-react';
import { useTranslation } from '../language';
import { IconButton } from '../widgets';
import { fitPadding } from './openingViewport';

const MOVE = { duration: 150 };

export function CanvasZoom() {
  const { t } = useTranslation();
  const { zoomIn, zoomOut, fitView } = useReactFlow();
  const graph = useStoreApi();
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
      <IconButton
        className="canvas-dock-button"
        label={t('canvas.fit')}
        onClick={() => void fitView({ ...MOVE, padding: fitPadding(graph.getState().height), maxZoom: 1 })}
      >
        <Maximize />
      </IconButton>
    </div>
  );
}
