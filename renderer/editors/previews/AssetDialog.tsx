/*
 * Shows one asset in a dialog fitted to it. For a picture or film the shape is read from its
 * thumbnail and, with the height of the window, gives the width; other kinds get a fixed one.
 * Subtitles are fetched and parsed here before they go to the shared preview, which draws the
 * other kinds directly.
 */
import { FolderOpen } from 'lucide-react';
import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react';
import { assetTitle, type ProjectAsset, toThumbnailUrl } from '../../../common/assets';
import { decodeText } from '../../../common/encoding';
import { messageOf } from '../../../common/errors';
import { projectFile } from '../../../common/project';
import { useTranslation } from '../../language';
import { showInFolder, useLoaded } from '../../stores';
import { Button, Dialog, fetchMediaBytes, Notice } from '../../widgets';
import { assetPageUrl } from './assetPageUrl';
import { parseSrt } from './parseSrt';
import { renderAssetPreview } from './renderAssetPreview';
import { THUMBNAIL_PIXELS } from './renderAssetThumbnail';
import './AssetDialog.css';

interface AssetDialogProps {
  projectId: string;
  asset: ProjectAsset;
  onClose: () => void;
  /** A bar under it. */
  foot?: ReactNode;
}

const MAX_WIDTH = 1100;
/** An upright film leaves room for its name and buttons. */
const MIN_WIDTH = 440;
const LOW_WIDTH = 600;
/** The edge of the window, the head of the dialog and the controls of a film. */
const EDGE = 50;
const HEAD = 48;
const CONTROLS = 48;
const FOOT = 48;

/** One asset over the window, as large as it allows, in a frame of its own shape. */
export function AssetDialog({ projectId, asset, onClose, foot }: AssetDialogProps) {
  const { t } = useTranslation();
  const isLow = asset.type === 'audio' || asset.type === 'srt';
  const isPicture = asset.type === 'image' || asset.type === 'video';
  const ratio = useRatio(assetPageUrl(projectId, asset), isPicture);
  const windowHeight = useWindowHeight();
  const controls = (asset.type === 'video' ? CONTROLS : 0) + (foot ? FOOT : 0);
  // The height left for the picture itself once everything around it is taken off; the style sheet
  // gets it too, as `--film-room`.
  const room = windowHeight - EDGE - HEAD - controls;
  // In a window 900 high a film without a foot has 900 - 50 - 48 - 48 = 754 of room. At 16:9 that
  // asks for 1340 and is cut to 1100; at 9:16 it asks for 424 and is raised to 440.
  const width = isPicture ? Math.min(MAX_WIDTH, Math.max(MIN_WIDTH, Math.floor(room * ratio))) : MAX_WIDTH;
  return (
    <Dialog
      title={assetTitle(asset)}
      width={isLow ? LOW_WIDTH : width}
      isFlush
      onClose={onClose}
      actions={
        <Button tone="quiet" onClick={() => void showInFolder(projectFile(projectId, asset.path))}>
          <FolderOpen size={16} />
          {t('previews.showInFolder')}
        </Button>
      }
    >
      <div
        key={asset.path}
        className={`asset-dialog asset-dialog--${isLow ? 'low' : isPicture ? 'picture' : 'document'}`}
        style={{ '--film-room': `${room}px`, '--film-ratio': ratio } as CSSProperties}
      >
        {asset.type === 'srt' ? (
          <Subtitles projectId={projectId} asset={asset} />
        ) : (
          renderAssetPreview(projectId, asset, t)
        )}
      </div>
      {foot}
    </Dialog>
  );
}

/** The shape of a picture or film, from its small copy: the list has just shown it, so that it is there at once. */
function useRatio(url: string, isPicture: boolean): number {
  // Until it is known, the dialog keeps the shape of the one before.
  const [ratio, setRatio] = useState(16 / 9);
  // Made while rendering, not in the effect, so that a copy the browser already has can give its
  // shape in this same render.
  const picture = useMemo(() => (isPicture ? smallCopy(url) : undefined), [url, isPicture]);
  useEffect(() => {
    if (!picture) return;
    const tell = () => setRatio((before) => ratioOf(picture) ?? before);
    picture.onload = tell;
    // A picture that was complete before the handler was set may send no further load event, so it
    // is asked directly.
    if (picture.complete) tell();
    // Keeps a picture that was left behind from setting the shape of the next one.
    return () => {
      picture.onload = null;
    };
  }, [picture]);
  return (picture && ratioOf(picture)) ?? ratio;
}

function smallCopy(url: string): HTMLImageElement {
  const picture = new Image();
  picture.src = toThumbnailUrl(url, THUMBNAIL_PIXELS * devicePixelRatio);
  return picture;
}

/**
 * The height is 0 until the picture has loaded. Undefined then stands for "not known yet" and
 * avoids a division by zero.
 */
const ratioOf = ({ naturalWidth, naturalHeight }: HTMLImageElement): number | undefined =>
  naturalHeight ? naturalWidth / naturalHeight : undefined;

function useWindowHeight(): number {
  const [height, setHeight] = useState(window.innerHeight);
  useEffect(() => {
    const follow = () => setHeight(window.innerHeight);
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);
  return height;
}

function Subtitles({ projectId, asset }: { projectId: string; asset: ProjectAsset }) {
  const { t } = useTranslation();
  const url = assetPageUrl(projectId, asset);
  const file = useLoaded(url, () => fetchMediaBytes(url).then(decodeText));
  if (file.state === 'failed') {
    return <Notice tone="danger">{messageOf(file.error, t('previews.failed'))}</Notice>;
  }
  // Empty while the file loads, so the preview is already drawn and gets its lines later.
  const entries = file.state === 'ready' ? parseSrt(file.value) : [];
  // A file in which no entries were found is shown as plain text, or with a note if it is blank.
  if (file.state === 'ready' && entries.length === 0) {
    return <pre>{file.value.trim() ? file.value : t('previews.emptyFile')}</pre>;
  }
  return renderAssetPreview(projectId, asset, t, entries);
}
