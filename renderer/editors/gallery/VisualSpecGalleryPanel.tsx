/*
 * Shows the pictures and description of one visual style, and below them example prompt anchors
 * for it. Both parts are picked from the same list of entries, which the caller passes in along
 * with its loading state and error. The only state here is which example is open; it starts over
 * when the style changes, because the examples are keyed by style.
 */
import { useState } from 'react';
import type { VisualSpecGalleryEntry, VisualStyle } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { Notice, PublishedMedia, Spinner, Tabs } from '../../widgets';
import {
  findStyleEntry,
  galleryEntryDescription,
  galleryEntryTitle,
  listAnchorExamples,
  visualStyleLabel,
} from './galleryEntries';
import { ImageCarousel } from './ImageCarousel';
import './gallery.css';

interface VisualSpecGalleryPanelProps {
  style: VisualStyle;
  /**
   * Style entries and anchor examples mixed, for all styles; the helpers sort out which belong to
   * `style`.
   */
  entries: readonly VisualSpecGalleryEntry[];
  /**
   * While true, a spinner takes the place of everything else, the error included.
   */
  loading: boolean;
  /**
   * Shown above the content and not instead of it, since entries may still be there after a failed
   * load.
   */
  error: string | null;
}

/** How a style looks, and how others have described it. The user copies from it; it changes nothing. */
export function VisualSpecGalleryPanel({ style, entries, loading, error }: VisualSpecGalleryPanelProps) {
  const { t, language } = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`fileEditor.visualSpec.gallery.${key}`, values);
  // Undefined when the style has no enabled entry. The carousel then gets an empty list and shows
  // its `emptyStyle` text, and the description is left out.
  const entry = findStyleEntry(entries, style);
  // Without a title in the gallery, the translated name of the style is used.
  const name = visualStyleLabel(style, entries, language, t(`fileEditor.visualSpec.styles.${style}`));
  return (
    <PublishedMedia>
      <aside className="visual-gallery" aria-label={text('panelLabel')}>
        {loading ? (
          <Spinner label={text('loading')} />
        ) : (
          <>
            {error && <Notice tone="danger">{error}</Notice>}
            <section>
              <h3>{text('styleTitle')}</h3>
              <h4>{name}</h4>
              <ImageCarousel
                images={entry?.images ?? []}
                alt={text('styleImageAlt', { style: name })}
                emptyLabel={text('emptyStyle')}
              />
              {entry && <p>{galleryEntryDescription(entry, language)}</p>}
            </section>
            <section>
              <h3>{text('anchorTitle')}</h3>
              <AnchorExamples key={style} examples={listAnchorExamples(entries, style)} styleName={name} />
            </section>
          </>
        )}
      </aside>
    </PublishedMedia>
  );
}

function AnchorExamples(props: { examples: VisualSpecGalleryEntry[]; styleName: string }) {
  const { examples, styleName } = props;
  const { t, language } = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`fileEditor.visualSpec.gallery.${key}`, values);
  const [position, setPosition] = useState(0);
  // Keeps the choice in range if the list shrinks: position 2 with two examples left gives 1. An
  // empty list gives -1, which finds no example and leads to the `emptyAnchor` text.
  const at = Math.min(position, examples.length - 1);
  const example = examples[at];
  if (!example) return <p>{text('emptyAnchor')}</p>;
  // An example without a title is named by its number, counted from 1: index 0 is passed on as 1.
  const titleOf = (entry: VisualSpecGalleryEntry, index: number) =>
    galleryEntryTitle(entry, language) || text('anchorExample', { index: index + 1 });
  return (
    <>
      {examples.length > 1 && (
        <Tabs
          label={text('anchorTabs')}
          value={String(at)}
          tabs={examples.map((entry, index) => ({ value: String(index), label: titleOf(entry, index) }))}
          onChange={(index) => setPosition(Number(index))}
        />
      )}
      <h4>{titleOf(example, at)}</h4>
      <ImageCarousel
        images={example.images}
        alt={text('anchorImageAlt', { title: galleryEntryTitle(example, language) || styleName })}
        emptyLabel={text('emptyImage')}
      />
      <p>{galleryEntryDescription(example, language)}</p>
      {example.samplePromptAnchor && (
        <>
          <h5>{text('sampleAnchorLabel')}</h5>
          <pre>{example.samplePromptAnchor}</pre>
        </>
      )}
    </>
  );
}
