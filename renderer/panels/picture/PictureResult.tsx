/*
 * Shows a finished picture as a thumbnail button with a download button below it, and mounts the
 * large preview while a local flag is set. The click sets that flag and closing the dialog clears
 * it. An empty name reaches the thumbnail as its alt text unchanged, whereas the dialog then takes
 * a translated title instead.
 */
import { useState } from 'react';
import { ResultDownloadButton } from '../../editors';
import { useTranslation } from '../../language';
import { Thumbnail, Tooltip } from '../../widgets';
import { MediaPreviewDialog } from '../stock/MediaPreviewDialog';
import './PictureResult.css';

/** A picture that was made: a click shows it large. */
export function PictureResult({ url, name }: { url: string; name: string }) {
  const { t } = useTranslation();
  const [isViewed, setViewed] = useState(false);
  return (
    <>
      <Tooltip text={t('canvas.aiImage.clickToEnlarge')}>
        <button
          type="button"
          className="picture-result"
          aria-label={t('canvas.aiImage.clickToEnlarge')}
          onClick={() => setViewed(true)}
        >
          <Thumbnail url={url} width={328} whole alt={name} />
        </button>
      </Tooltip>
      <div>
        <ResultDownloadButton mediaUrl={url} title={t('canvas.aiImage.downloadImage')} />
      </div>
      {isViewed && (
        <MediaPreviewDialog
          src={url}
          name={name || t('canvas.aiImage.result')}
          isVideo={false}
          onClose={() => setViewed(false)}
        />
      )}
    </>
  );
}
