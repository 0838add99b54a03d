/*
 * Shows a card for a composition that is ready, with two ways on. The preview builds an address
 * from the notice and opens it in a window of its own. Editing asks the pipeline store to open the
 * studio and locks its button while that runs; a failure appears below the card and is cleared at
 * the next try.
 */
import { Film } from 'lucide-react';
import { useState } from 'react';
import type { ZeravuraruRenderReady } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { useEpisodeTitle, usePipelineStore } from '../../stores';
import { Button, Notice, Spinner } from '../../widgets';
import { ResultCard } from './ResultCard';
import { usePlaceOfPart } from './usePlaceOfPart';

/** A composition that can be looked at, or worked on further. */
export function FilmProjectCard({ notice }: { notice: ZeravuraruRenderReady }) {
  const { t } = useTranslation();
  const [isOpening, setOpening] = useState(false);
  const [failure, setFailure] = useState<string>();
  const { projectId, episodeId, outputPath } = notice;
  const place = usePlaceOfPart(notice);
  const episode = useEpisodeTitle(place);

  async function edit(): Promise<void> {
    setOpening(true);
    setFailure(undefined);
    try {
      await usePipelineStore.getState().openZeravuraruStudio(projectId, episodeId);
    } catch (error) {
      setFailure(messageOf(error, t('pipeline.failedToOpenStudio')));
    }
    // Reached after success and failure alike, since the catch does not throw again; otherwise the
    // button would stay locked.
    setOpening(false);
  }

  function preview(): void {
    // An absent outputPath is left out, as URLSearchParams would write it as the word "undefined".
    const query = new URLSearchParams({ projectId, ...(outputPath && { outputPath }) });
    // Only what precedes the hash is kept, so the new window loads the same page under another
    // route.
    const [page] = location.href.split('#');
    // The address of a tool opens its window.
    window.open(`${page}#/zeravuraru-preview?${query}`, '_blank', 'noopener,noreferrer');
  }

  return (
    <div className="film-project">
      <ResultCard
        sign={<Film size={20} />}
        title={[t('chat.filmProject.title'), episode].filter(Boolean).join(' · ')}
        detail={`${projectId}/`}
      >
        <Button onClick={preview}>{t('chat.filmProject.preview')}</Button>
        <Button disabled={isOpening} onClick={edit}>
          {isOpening && <Spinner />}
          {t(isOpening ? 'chat.filmProject.opening' : 'chat.filmProject.edit')}
        </Button>
      </ResultCard>
      {failure && <Notice tone="danger">{failure}</Notice>}
    </div>
  );
}
