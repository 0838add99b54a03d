/*
 * Shows a film of the given place in a player, or an empty state that says why there is none.
 * useExports gives the film and any refusal, useFilmStep the state of its making; both are asked
 * for the same place, and their answers are joined into one line of text and a row of buttons. An
 * error of the player goes back to useExports through fail.
 */
import { Clapperboard, FolderOpen, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { projectFilePageUrl } from '../../../common/assets';
import { mediaToMake } from '../../../common/compositions';
import { type Place, placeFields } from '../../../common/project';
import { FilmButton, useFilmStep } from '../../frame';
import { useTranslation } from '../../language';
import { showInFolder, usePlace } from '../../stores';
import { Button, EmptyState, joinClassNames, UnifiedVideoPlayer } from '../../widgets';
import { useExports } from './useExports';
import './VideoPreview.css';

/** The page of the open project: a series shows the episode that is worked on. */
export function ProjectPreview({ title }: { title?: ReactNode }) {
  return <VideoPreview place={usePlace()} title={title} />;
}

interface VideoPreviewProps {
  place: Place | undefined;
  /** Stands in the place of the page's name, also while there is no film. */
  title?: ReactNode;
}

/** Plays the latest film of the open project, or of one of its episodes. */
export function VideoPreview({ place, title }: VideoPreviewProps) {
  const { t } = useTranslation();
  const { film, replaced, fail, refusal, version, isRefreshing, refresh } = useExports(place);
  const { step, percent, media, trouble } = useFilmStep(place);
  // With 'cut' the film button is offered at once, with 'behind' only when no media are left to
  // make. So 'behind' with two media to make still says that the film is behind, but shows no
  // button.
  const isOutdated = step === 'cut' || step === 'behind';
  // Media that are to be made come first: the bar has them made, and cut in.
  const isNext = step === 'cut' || (step === 'behind' && mediaToMake(media) === 0);

  const refreshButton = (
    <Button disabled={isRefreshing} onClick={refresh}>
      <RefreshCw size={16} />
      {t(isRefreshing ? 'common.loading' : 'common.refresh')}
    </Button>
  );
  // Only undefined drops the number: 0 still reads "0%".
  const rendering = `${t('pipeline.film.rendering')}${percent === undefined ? '' : ` · ${percent}%`}`;
  // The hooks stand above this return because they must run in every render. Below it, place and
  // film are known to exist.
  if (!place || !film) {
    const icon = <Clapperboard size={28} strokeWidth={1.4} />;
    // A refusal to list the exports outranks trouble with the film, and the general description
    // comes last. While the film is rendering, no button is offered.
    const empty =
      step === 'rendering' ? (
        <EmptyState icon={icon} title={rendering} />
      ) : (
        <EmptyState
          icon={icon}
          title={t('videoPreview.noVideo')}
          text={refusal ?? trouble ?? t('videoPreview.noVideoDesc')}
          action={place && isNext ? <FilmButton place={place} step={step} tone="primary" /> : refreshButton}
        />
      );
    if (!title) return empty;
    return (
      <section className="video-preview">
        <header className="video-preview__head">{title}</header>
        {empty}
      </section>
    );
  }
  const usual = replaced
    ? t('videoPreview.standIn', { name: replaced, shown: film.name })
    : t('videoPreview.subtitle');
  let subtitle = usual;
  // One line has room for one message: rendering hides trouble, and trouble hides that the film is
  // outdated.
  if (step === 'rendering') subtitle = rendering;
  else if (trouble) subtitle = trouble;
  else if (isOutdated) subtitle = t(`pipeline.film.${step === 'cut' ? 'outdated' : 'behind'}`);
  // The version is part of the player's key and of the address, so a file rewritten under the same
  // path gets a new player and is loaded afresh.
  return (
    <section className="video-preview">
      <header className="video-preview__head">
        {title ?? <h2>{t('videoPreview.title')}</h2>}
        <p
          className={joinClassNames('tl-one-line', subtitle === usual && !replaced && 'video-preview__usual')}
          title={subtitle}
        >
          {subtitle}
        </p>
        {isNext && <FilmButton place={place} step={step} tone="primary" />}
        {refreshButton}
        <Button onClick={() => void showInFolder({ ...placeFields(place), path: film.path })}>
          <FolderOpen size={16} />
          {t(appBridge.platform === 'darwin' ? 'videoPreview.openInFinder' : 'previews.showInFolder')}
        </Button>
      </header>
      <div className="video-preview__stage">
        <UnifiedVideoPlayer
          key={film.path + version}
          src={`${projectFilePageUrl(place.projectId, film.path)}?v=${encodeURIComponent(version)}`}
          ariaLabel={film.name}
          controls="below"
          onError={fail}
        />
      </div>
    </section>
  );
}
