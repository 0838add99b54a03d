import { useEpisodeTitle, usePlace } from '../../stores';

/** Before what the bar says of the episode at work: the talk of a series is about all of them. */
export function EpisodeName() {
  const title = useEpisodeTitle(usePlace());
  return title ? (
    <span className="pipeline-bar__episode" title={title}>
      {title}
    </span>
  ) : null;
}
