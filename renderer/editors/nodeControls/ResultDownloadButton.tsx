/*
 * Saves a node's result, its text or else its media, and tells of a failure in a toast. Both ways
 * of saving end in one result, whose status decides whether a message is shown.
 */
import { Download } from 'lucide-react';
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { type DownloadResult, downloadResultMedia, downloadResultText } from '../../stores';
import { Button, joinClassNames, Tooltip, useToastStore } from '../../widgets';

interface ResultDownloadButtonProps {
  mediaUrl?: string;
  /** Goes before the media. */
  textContent?: string;
  fileName?: string;
  title?: string;
  className?: string;
}

/** Saves what a node has made in a folder the user picks. */
export function ResultDownloadButton({
  mediaUrl = '',
  textContent = '',
  fileName = 'result.md',
  title,
  className,
}: ResultDownloadButtonProps) {
  const { t } = useTranslation();
  const [isBusy, setBusy] = useState(false);
  // Text of nothing but spaces counts as none: beside a media address the media is saved, and
  // without one the button is disabled.
  const hasText = textContent.trim() !== '';
  const isEmpty = !hasText && mediaUrl.trim() === '';

  async function save(): Promise<void> {
    setBusy(true);
    const failed = t('canvas.resultDownload.failed');
    // A thrown error takes the shape of a reported one, so that the lines below run either way and
    // the button is freed again.
    const result = await (hasText
      ? downloadResultText(textContent, fileName)
      : downloadResultMedia(mediaUrl)
    ).catch((error): DownloadResult => ({ status: 'error', error: messageOf(error, failed) }));
    if (result.status === 'error') useToastStore.getState().addToast({ message: result.error || failed });
    setBusy(false);
  }

  return (
    <Tooltip text={title ?? t('canvas.resultDownload.title')}>
      <Button
        className={joinClassNames('result-download-btn', className)}
        disabled={isBusy || isEmpty}
        onClick={() => void save()}
      >
        <Download size={16} />
        {t(isBusy ? 'assets.downloading' : 'common.download')}
      </Button>
    </Tooltip>
  );
}
