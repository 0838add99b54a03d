/*
 * Picks the large view of an asset by its type: a media player or picture, a document reader, or a
 * list of subtitles. It is a plain function without hooks, so the caller passes in the translation
 * and the subtitle entries, which are not read here.
 */
import type { ProjectAsset } from '../../../common/assets';
import type { t as translate } from '../../language';
import { Badge } from '../../widgets';
import { assetPageUrl } from './assetPageUrl';
import { DocumentPreview } from './DocumentPreview';
import { documentMimeType } from './documentKinds';
import { MediaView } from './MediaView';
import type { SrtEntry } from './parseSrt';
import './renderAssetPreview.css';

/** One asset, large; of subtitles, the entries that its caller has read. */
export function renderAssetPreview(
  projectId: string,
  asset: ProjectAsset,
  t: typeof translate,
  subtitles: readonly SrtEntry[] = [],
) {
  const { name, type } = asset;
  const url = assetPageUrl(projectId, asset);
  switch (type) {
    case 'image':
    case 'audio':
    case 'video':
      return <MediaView kind={type} url={url} name={name} autoPlay />;
    case 'pdf':
    case 'ppt':
      // The asset's type is too coarse for the reader, so the MIME type comes from the name:
      // "a.pptx" and "a.ppt" get different ones.
      return <DocumentPreview assetUrl={url} fileName={name} mimeType={documentMimeType(name)} />;
    case 'srt':
      // The numbers come from the file and may repeat, so the key joins them with the start time.
      return (
        <section className="subtitle-preview tl-card">
          <header>
            <Badge>SRT</Badge>
            <span>{name}</span>
          </header>
          {subtitles.map(({ index, startTime, endTime, text }) => (
            <div key={`${index}-${startTime}`} className="subtitle-preview__entry">
              <span>{index}</span>
              <time>
                {startTime} → {endTime}
              </time>
              <p>{text}</p>
            </div>
          ))}
          {subtitles.length === 0 && <p>{t('assets.loadingSubtitlePreview')}</p>}
        </section>
      );
    // Any other type has no large view.
    default:
      return null;
  }
}
