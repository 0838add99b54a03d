/*
 * Chooses the view for one asset by its type, with one address worked out beforehand for all of
 * them. Subtitles are fetched, parsed and listed as text, PDF and presentation files go to the
 * document preview, and what remains goes to the media view.
 */
import { type ProjectAsset, projectFilePageUrl, toPageUrl, toProjectAssetUrl } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { decodeText } from '../../../common/text';
import { useTranslation } from '../../language';
import { isExportAsset, useLoaded } from '../../stores';
import { Badge, fetchMediaBytes } from '../../widgets';
import { DocumentPreview } from './DocumentPreview';
import { documentMimeType } from './documentKinds';
import { MediaView } from './MediaView';
import { parseSrt } from './parseSrt';
import './AssetPreview.css';

/** One asset, large. */
export function AssetPreview({ projectId, asset }: { projectId: string; asset: ProjectAsset }) {
  const { name, type, path } = asset;
  const url = isExportAsset(asset)
    ? projectFilePageUrl(projectId, path)
    : toPageUrl(toProjectAssetUrl(projectId, asset));
  if (type === 'srt') return <Subtitles url={url} name={name} />;
  if (type === 'pdf' || type === 'ppt') {
    return <DocumentPreview assetUrl={url} fileName={name} mimeType={documentMimeType(name)} />;
  }
  // The returns above have narrowed `type` to what the media view takes. A new type of asset needs
  // a branch of its own before this line.
  return <MediaView kind={type} url={url} name={name} autoPlay />;
}

function Subtitles({ url, name }: { url: string; name: string }) {
  const { t } = useTranslation();
  const file = useLoaded(url, () => fetchMediaBytes(url).then(decodeText));
  // Also empty while loading and after a failure, so the messages below ask for the state as well:
  // the raw text is shown only for a file that was read but gave no entries.
  const entries = file.state === 'ready' ? parseSrt(file.value) : [];
  return (
    <section className="subtitle-preview">
      <header>
        <Badge>SRT</Badge>
        <span>{name}</span>
      </header>
      {entries.map(({ index, startTime, endTime, text }) => (
        <div key={`${index}-${startTime}`} className="subtitle-preview__entry">
          <span>{index}</span>
          <time>
            {startTime} → {endTime}
          </time>
          <p>{text}</p>
        </div>
      ))}
      {file.state === 'loading' && <pre>{t('assets.loadingSubtitlePreview')}</pre>}
      {file.state === 'failed' && <pre>{messageOf(file.error, t('previews.failed'))}</pre>}
      {file.state === 'ready' && entries.length === 0 && <pre>{file.value}</pre>}
    </section>
  );
}
