import { useState } from 'react';
import { Thumbnail, Tooltip } from '../../widgets';
import { MediaPreviewDialog } from '../stock/MediaPreviewDialog';
import './PictureView.css';

interface PictureViewProps {
  url: string;
  name: string;
  /** What a click does, and what a picture without a name is called. */
  title: string;
}

/** A whole picture as wide as the panel: a click shows it large. */
export function PictureView({ url, name, title }: PictureViewProps) {
  const [isViewed, setViewed] = useState(false);
  return (
    <>
      <Tooltip text={title}>
        <button type="button" className="picture-view" aria-label={title} onClick={() => setViewed(true)}>
          <Thumbnail url={url} width={328} whole alt={name} />
        </button>
      </Tooltip>
      {isViewed && (
        <MediaPreviewDialog src={url} name={name || title} isVideo={false} onClose={() => setViewed(false)} />
      )}
    </>
  );
}
