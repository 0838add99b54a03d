/*
 * Draws the zoom controls of the timeline. It keeps no state: the zoom, its upper limit and the
 * actions come from useTimelineView, and the two step buttons and the slider all go through the
 * same zoomTo.
 */
import { Maximize, Minus, Plus } from 'lucide-react';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';
import { TrackSlider } from '../frame/TrackSlider';
import { DIRECTOR_ZOOM } from './timelineScale';
import type { useTimelineView } from './useTimelineView';

export function TimelineZoom({ zoom, maxZoom, zoomTo, fit }: ReturnType<typeof useTimelineView>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  // The least zoom and the step are the ones clampDirectorZoom rounds to, so a press at 1 asks for
  // 1.25, a value that rounding leaves alone. The upper limit is passed in because it depends on
  // the film's length.
  const { min, step } = DIRECTOR_ZOOM;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend
    <span className="director-dock__zoom" role="group" aria-label={text('zoom')}>
      <IconButton label={text('zoomOut')} disabled={zoom <= min} onClick={() => zoomTo(zoom - step)}>
        <Minus size={16} />
      </IconButton>
      <TrackSlider
        label={text('zoom')}
        value={zoom}
        min={min}
        max={maxZoom}
        step={step}
        onChange={(wanted) => zoomTo(wanted)}
      />
      <IconButton label={text('zoomIn')} disabled={zoom >= maxZoom} onClick={() => zoomTo(zoom + step)}>
        <Plus size={16} />
      </IconButton>
      <IconButton label={text('zoomFit')} onClick={fit}>
        <Maximize size={16} />
      </IconButton>
    </span>
  );
}
