import { useEffect, useState } from 'react';
import { type ProjectAsset, projectFilePageUrl, toPageUrl, toProjectAssetUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { isExportAsset, messageOf } from '../../stores';
import { Badge, fetchMediaBytes } from '../../widgets';
import { DocumentPreview } from './DocumentPreview';
import { decodeText } from './decodeText';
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
  if (type === 'srt') return <Subtitles key={url} url={url} name={name} />;
  if (type === 'pdf' || type === 'ppt') {
    return <DocumentPreview assetUrl={url} fileName={name} mimeType={documentMimeType(name)} />;
  }
  return <MediaView kind={type} url={url} name={name} autoPlay />;
}

function Subtitles({ url, name }: { url: string; name: string }) {
  const { t } = useTranslation();
  const [content, setContent] = useState<string>();
  useEffect(() => {
    fetchMediaBytes(url)
      .then(decodeText)
      .catch((error) => messageOf(error, t('previews.failed')))
      .then(setContent);
  }, [url, t]);
  const entries = parseSrt(content ?? '');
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
      {entries.length === 0 && <pre>{content ?? t('assets.loadingSubtitlePreview')}</pre>}
    </section>
  );
}
