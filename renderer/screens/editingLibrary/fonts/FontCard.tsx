/*
 * Draws one catalog font as a sample line with its name, its facts, its state and, where possible,
 * a button for the full package. The entry comes from the parent, while the course of a download
 * is read from the store under the font's id. Clicking the button calls the store, whose changes
 * then come back to the card as a new state text. The sample relies on the font face that
 * `BundledFontFaces` declares under the same `sampleFamily` name.
 */
import { Download } from 'lucide-react';
import { memo } from 'react';
import type { FontCatalogEntry } from '../../../../common/compositions';
import { useTranslation } from '../../../language';
import { useFontCatalogStore } from '../../../stores';
import { Button, IconButton, Spinner } from '../../../widgets';
import { sampleFamily } from './BundledFontFaces';
import { canDownloadFullFont, canShowFont, FONT_CATEGORY_LABEL_KEYS } from './fontWall';

/**
 * Counts scene and emotion tags together, scene tags first: three of the one and two of the other
 * show as three and one.
 */
const SHOWN_TAGS = 4;

/** A font in its own letters, and how much of it is on this machine. */
export const FontCard = memo(function FontCard({ entry }: { entry: FontCatalogEntry }) {
  const { t } = useTranslation();
  const { fontId, displayName, familyName, category, sceneTags, emotionTags } = entry;
  // Selects this font's download alone, so that a change to another font's download does not
  // redraw this card. It is undefined when there is no record of one.
  const download = useFontCatalogStore(({ downloads }) => downloads[fontId]);
  const downloadFullFont = useFontCatalogStore((store) => store.downloadFullFont);
  const isHere = canShowFont(entry);
  // The button goes away while a download runs, which prevents a second start, and is there again
  // after a failure for another try.
  const canDownload = canDownloadFullFont(entry) && download?.state !== 'running';
  const label = t('settings.fonts.downloadFull');
  // A category without a label of its own is shown by its raw name.
  const categoryKey = FONT_CATEGORY_LABEL_KEYS[category];
  const facts = [
    ...(familyName === displayName ? [] : [familyName]),
    categoryKey ? t(categoryKey) : category,
    ...[...sceneTags, ...emotionTags].slice(0, SHOWN_TAGS),
  ];

  // The order decides which text wins. A running or failed download comes before what the entry
  // says, so a failure stays visible even on a font whose subset is already here.
  function describeState() {
    if (download?.state === 'running') {
      return (
        <>
          <Spinner />
          {t('settings.fonts.downloading')}
        </>
      );
    }
    if (download?.state === 'failed') {
      const text = t('editingLibrary.fonts.downloadFailed', { reason: download.reason });
      return (
        <span className="tl-one-line" title={text}>
          {text}
        </span>
      );
    }
    if (entry.fullFontInstalled) return t('settings.fonts.fullInstalled');
    // A font that cannot be shown has no state to tell; the button with its written label stands
    // for it.
    if (!isHere) return null;
    // With an address for a full package, what is here is just a subset; without one, the bundled
    // font is all there is.
    return t(entry.fullFontOssUrl ? 'settings.fonts.subsetOnly' : 'settings.fonts.bundled');
  }

  return (
    <li className="font-card tl-card" data-absent={!isHere || undefined}>
      <p className="font-card__sample" style={isHere ? { fontFamily: sampleFamily(entry) } : undefined}>
        {t('settings.fonts.previewSample')}
      </p>
      <div className="font-card__line">
        <h2 className="tl-one-line" title={displayName}>
          {displayName}
        </h2>
        <span className="font-card__facts tl-one-line" title={fontId}>
          {facts.join(' · ')}
        </span>
        <span
          className="font-card__state"
          role={download ? 'status' : undefined}
          data-failed={download?.state === 'failed' || undefined}
        >
          {describeState()}
        </span>
        {canDownload &&
          (isHere ? (
            <IconButton label={`${label}: ${displayName}`} onClick={() => downloadFullFont(fontId)}>
              <Download size={16} />
            </IconButton>
          ) : (
            <Button onClick={() => downloadFullFont(fontId)}>
              <Download size={16} />
              {label}
            </Button>
          ))}
      </div>
    </li>
  );
});
