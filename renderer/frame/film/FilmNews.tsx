import { useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { usePlace } from '../../stores';
import { useFilmStep } from './useFilmStep';

/** Tells a screen reader once, whatever page is open, that the film is cut, is being rendered or is finished. */
export function FilmNews() {
  const { t } = useTranslation();
  const { step, trouble } = useFilmStep(usePlace());
  const known = useRef(step);
  const [news, setNews] = useState('');
  useEffect(() => {
    if (!step || step === known.current) return;
    // How far the film was when it was opened is no news.
    if (known.current) setNews(step === 'none' ? '' : (trouble ?? t(`pipeline.film.${step}`)));
    known.current = step;
  }, [step, trouble, t]);
  return (
    <p className="tl-visually-hidden" role="status">
      {news}
    </p>
  );
}
