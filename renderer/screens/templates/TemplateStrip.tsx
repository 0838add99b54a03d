/*
 * Lists other templates as a row of covers that scrolls sideways, with an arrow at each end. The
 * store supplies the pages and renews covers, the measured shapes give each button its width, and
 * a click changes the route, from which `shareId` comes back to mark the current one.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { useTemplateStrip } from '../../stores';
import { ASPECT_BUCKET_RATIOS, Button, IconButton, usePictureShapes } from '../../widgets';
import { TemplateCover } from './TemplateCover';

/**
 * Also gives the width asked of each cover: with a ratio of 1.5 it is 64 × 1.5 = 96.
 */
const HEIGHT = 64;
/**
 * How far one press of an arrow scrolls; the left arrow passes it negated.
 */
const TURN = 280;
const coverOf = ({ coverThumbnailUrl }: CanvasTemplateSummary) => coverThumbnailUrl;

/** Other templates, each in its own shape, to move on to. */
export function TemplateStrip({ shareId }: { shareId?: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pages, error, list, renewCovers } = useTemplateStrip();
  const { shapes, isMeasuring } = usePictureShapes(pages, coverOf);
  const templates = pages.flat();
  const strip = useRef<HTMLDivElement>(null);
  const turn = (left: number) => strip.current?.scrollBy({ left, behavior: 'smooth' });

  // `void` keeps the promise from being returned, as React takes an effect's return value for its
  // cleanup.
  useEffect(() => void list(), [list]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one is shown, or stands elsewhere
  useEffect(() => {
    // Runs again when templates are added or measuring ends, because both move the current cover
    // sideways.
    strip.current
      ?.querySelector('[aria-current]')
      ?.scrollIntoView({ behavior: 'smooth', inline: 'center', block: 'nearest' });
  }, [shareId, templates.length, isMeasuring]);

  // An error takes the place of the strip only while there is nothing to show; with templates on
  // hand it is not displayed. Without an error, nothing is drawn.
  if (templates.length === 0) {
    return (
      error && (
        <p className="canvas-template-preview__no-strip" role="alert">
          {error}
          <Button onClick={() => void list()}>{t('common.retry')}</Button>
        </p>
      )
    );
  }
  return (
    <>
      <IconButton
        className="canvas-template-preview__turn"
        label={t('canvasTemplateMarket.carouselPrev')}
        onClick={() => turn(-TURN)}
      >
        <ChevronLeft size={16} />
      </IconButton>
      <div ref={strip} className="canvas-template-preview__strip">
        {templates.map((item) => {
          // Square until its still has been measured.
          const ratio = ASPECT_BUCKET_RATIOS[shapes.get(item.id) ?? 'square'];
          // The current template ignores clicks. The others replace the history entry, so browsing
          // through many of them still leaves one entry for the preview.
          const isShown = item.id === shareId;
          return (
            <button
              key={item.id}
              type="button"
              aria-label={item.title}
              title={item.title}
              aria-current={isShown || undefined}
              style={{ aspectRatio: ratio }}
              onClick={() => !isShown && navigate(`/canvas-templates/${item.id}`, { replace: true })}
            >
              <TemplateCover item={item} width={HEIGHT * ratio} onEnded={() => void renewCovers(item.id)} />
            </button>
          );
        })}
      </div>
      <IconButton label={t('canvasTemplateMarket.carouselNext')} onClick={() => turn(TURN)}>
        <ChevronRight size={16} />
      </IconButton>
    </>
  );
}
