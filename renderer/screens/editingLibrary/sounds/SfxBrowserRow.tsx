/*
 * Draws one sound as a list row: listen button, name with badges, category, length, a few tags and
 * a button that copies the id. The row keeps no state. Whether it plays or has failed comes from
 * the parent, and a press hands the whole entry back through onPlayToggle.
 */
import type { SfxCatalogEntry } from '../../../../common/sounds';
import { useTranslation } from '../../../language';
import { Badge, CopyText, joinClassNames } from '../../../widgets';
import { LevelBars, ListenButton } from './ListenButton';

const SHOWN_TAGS = 3;

interface SfxBrowserRowProps {
  entry: SfxCatalogEntry;
  isPlaying: boolean;
  previewFailed: boolean;
  onPlayToggle: (entry: SfxCatalogEntry) => void;
}

export function SfxBrowserRow({ entry, isPlaying, previewFailed, onPlayToggle }: SfxBrowserRowProps) {
  const { t } = useTranslation();
  const { id, name, categoryName, durationSeconds, isUserOwned } = entry;
  // Blank tags go before the cut, so that they take no place from real ones: "", "rain", " ",
  // "wind", "storm", "night" gives rain, wind and storm.
  const tags = entry.tags.filter((tag) => tag.trim()).slice(0, SHOWN_TAGS);
  return (
    <li className={joinClassNames('sound-row', isPlaying && 'sound-row--playing')}>
      <ListenButton
        label={t(isPlaying ? 'editingLibrary.sfx.stop' : 'editingLibrary.sfx.preview')}
        isPlaying={isPlaying}
        onClick={() => onPlayToggle(entry)}
      />
      <span className="sound-row__name">
        <span className="tl-one-line" title={name}>
          {name}
        </span>
        {isPlaying && <LevelBars />}
        {isUserOwned && <Badge>{t('assets.sfx.userBadge')}</Badge>}
        {previewFailed && <Badge tone="danger">{t('assets.sfx.previewFailed')}</Badge>}
      </span>
      <span className="tl-one-line" title={categoryName}>
        {categoryName}
      </span>
      <span className="tl-figures">{t('assets.sfx.duration', { seconds: durationSeconds.toFixed(1) })}</span>
      <span className="tl-one-line">{tags.join(' · ')}</span>
      <CopyText text={id} label={t('editingLibrary.copyId')} done={t('editingLibrary.sfx.copied')} />
    </li>
  );
}
