import { type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { Badge } from '../../widgets';
import { DocumentPreview } from './DocumentPreview';
import { documentMimeType } from './documentKinds';
import { MediaView } from './MediaView';
import type { SrtEntry } from './parseSrt';
import './AssetPreview.css';

interface AssetPreviewProps {
  projectId: string;
  asset: ProjectAsset;
  /** The first entries of a subtitle file, once they are read. */
  subtitles?: readonly SrtEntry[];
}

/** One asset, large. */
export function AssetPreview({ projectId, asset, subtitles }: AssetPreviewProps) {
  const url = toProjectAssetUrl(projectId, asset);
  const { name, type } = asset;
  if (type === 'srt') return <Subtitles name={name} entries={subtitles} />;
  if (type === 'pdf' || type === 'ppt') {
    return <DocumentPreview assetUrl={url} fileName={name} mimeType={documentMimeType(name)} />;
  }
  return <MediaView kind={type} url={url} name={name} autoPlay />;
}

function Subtitles({ name, entries }: { name: string; entries?: readonly SrtEntry[] }) {
  const { t } = useTranslation();
  return (
    <section className="subtitle-preview">
      <header>
        <Badge>SRT</Badge>
        <span>{name}</span>
      </header>
      {entries?.map(({ index, startTime, endTime, text }) => (
        <div key={`${index}-${startTime}`} className="subtitle-preview__entry">
          <span>{index}</span>
          <time>
            {startTime} → {endTime}
          </time>
          <p>{text}</p>
        </div>
      )) ?? t('assets.loadingSubtitlePreview')}
    </section>
  );
}
