/*
 * Shows the answer of one image tool call as a notice, a waiting line or a picture. The states are
 * told apart in a fixed order: an empty record, a reported failure, anything not yet successful,
 * and last the picture itself. A click on the thumbnail opens the same address in the large view.
 */
import { useState } from 'react';
import { textOf } from '../../../../common/json';
import { baseNameOf } from '../../../../common/paths';
import { useTranslation } from '../../../language';
import { Notice, Spinner, Thumbnail } from '../../../widgets';
import { toResultUrl } from '../read/resultKinds';
import { LargePicture } from './MediaResults';

interface ImageGenCardProps {
  /** What the tool has answered; empty when it cannot be read. */
  result: Record<string, unknown>;
  projectId: string;
}

/** A picture that an agent had made. One that was only ordered shows in its node, and not here. */
export function ImageGenCard({ result, projectId }: ImageGenCardProps) {
  const { t } = useTranslation();
  const [isLarge, setLarge] = useState(false);
  const { success, imageB64, imagePath, error } = result;
  if (Object.keys(result).length === 0) return <Notice tone="danger">{t('chat.resultInvalid')}</Notice>;
  if (success === false) {
    return <Notice tone="danger">{textOf(error) ?? t('chat.imageGenFailed')}</Notice>;
  }
  // Neither true nor false counts as still at work, a missing field included, so the check for
  // false has to come first.
  if (success !== true) {
    return (
      <p className="image-gen__running">
        <Spinner />
        {t('chat.imageGenerating')}
      </p>
    );
  }
  const path = textOf(imagePath);
  const data = textOf(imageB64);
  // The inline PNG is used both when there is no path and when the path gives no address.
  const url = (path && toResultUrl(projectId, path)) ?? (data && `data:image/png;base64,${data}`);
  // A success that brought neither a usable path nor inline data draws nothing.
  if (!url) return null;
  return (
    <figure className="image-gen">
      <button type="button" aria-label={t('chat.generatedImage')} onClick={() => setLarge(true)}>
        <Thumbnail url={url} width={480} alt={t('chat.generatedImage')} whole>
          <span className="image-results__broken">{t('chat.imageLoadFailed')}</span>
        </Thumbnail>
      </button>
      {path && (
        <figcaption className="tl-one-line" title={path}>
          {baseNameOf(path)}
        </figcaption>
      )}
      {isLarge && <LargePicture url={url} onClose={() => setLarge(false)} />}
    </figure>
  );
}
