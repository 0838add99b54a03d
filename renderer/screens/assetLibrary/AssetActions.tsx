/*
 * Offers the buttons for one file of the library: preview, subtitles and delete. Each hands the
 * asset to a callback of the caller; the one thing read from shared state is whether subtitles are
 * being made for this file.
 */
import { Captions, Eye, Trash2 } from 'lucide-react';
import { assetTitle, type ProjectAsset } from '../../../common/assets';
import { useTranslation } from '../../language';
import { IconButton, Spinner } from '../../widgets';
import { useSubtitleRuns } from './useSubtitleRuns';

interface AssetActionsProps {
  asset: ProjectAsset;
  /** Left out where the whole row does it. */
  onPreview?: (asset: ProjectAsset) => void;
  onExtractSubtitles: (asset: ProjectAsset) => void;
  onDelete: (asset: ProjectAsset) => void;
}

/** What can be done with a file of the library. */
export function AssetActions({ asset, onPreview, onExtractSubtitles, onDelete }: AssetActionsProps) {
  const { t } = useTranslation();
  const { type, path } = asset;
  // Goes into the accessible names, so that the same button on many files can be told apart, as in
  // "Extract subtitles from talk.mp4".
  const name = assetTitle(asset);
  // Selects a boolean and not the list, so that a run for another file does not redraw these
  // buttons.
  const isListening = useSubtitleRuns(({ running }) => running.includes(path));
  // Subtitles are offered for sound and film alone. While they are being made the button is
  // disabled, which keeps a second run for the same file from being started here; its accessible
  // name stays the same meanwhile.
  return (
    <>
      {onPreview && (
        <IconButton
          isOneOfMany
          label={t('assets.preview')}
          aria-label={`${t('assets.preview')} ${name}`}
          onClick={() => onPreview(asset)}
        >
          <Eye size={16} />
        </IconButton>
      )}
      {(type === 'audio' || type === 'video') && (
        <IconButton
          isOneOfMany
          label={t(isListening ? 'assets.extractingSubtitles' : 'assets.extractSubtitles')}
          aria-label={t('assets.extractSubtitlesFrom', { name })}
          aria-busy={isListening}
          disabled={isListening}
          onClick={() => onExtractSubtitles(asset)}
        >
          {isListening ? <Spinner /> : <Captions size={16} />}
        </IconButton>
      )}
      <IconButton
        isOneOfMany
        label={t('common.delete')}
        aria-label={`${t('common.delete')} ${name}`}
        onClick={() => onDelete(asset)}
      >
        <Trash2 size={16} />
      </IconButton>
    </>
  );
}
