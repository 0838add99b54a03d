import type { ReactNode } from 'react';
import { baseNameOf } from '../../../../../common/paths';
import { formatMinutesSeconds } from '../../../../../common/text';
import { useVideoVudeziToolStore } from '../../../../stores';
import { UnifiedVideoPlayer } from '../../../../widgets';

/** The film that the new one is made after, and what can be done with it. */
export function ReferenceVideo({ path, children }: { path: string; children: ReactNode }) {
  const film = useVideoVudeziToolStore();
  // The brief of a film that is gone can be used all the same.
  const isLoaded = film.videoPath === path;
  const name = baseNameOf(path);
  const url = isLoaded && film.getVideoUrl();
  const { width = 16, height = 9, duration } = (isLoaded && film.videoInfo) || {};
  return (
    <section className="vudezi-source">
      {url && (
        <div style={{ aspectRatio: `${width || 16} / ${height || 9}` }}>
          <UnifiedVideoPlayer
            key={url}
            src={url}
            poster={film.previewUrl}
            ariaLabel={name}
            layout="fill"
            muted
          />
        </div>
      )}
      <div>
        <strong className="tl-one-line" title={name}>
          {name}
        </strong>
        {duration !== undefined && (
          <span className="tl-figures">{`${formatMinutesSeconds(duration)} · ${width}×${height}`}</span>
        )}
        <footer>{children}</footer>
      </div>
    </section>
  );
}
