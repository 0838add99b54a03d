import { VideoOff } from 'lucide-react';
import { useRef, useState } from 'react';
import { type ProjectAsset, toProjectAssetUrl, toThumbnailUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { HeldMedia, heldAddressOf, Thumbnail, useMediaPageUrl, useSeen } from '../../widgets';
import { AssetTile } from './AssetTile';
import './VideoThumbnail.css';

const TARGET_SECONDS = 1;
const MAX_WIDTH = 480;
const DRAWN_WIDTH = 240;

interface VideoThumbnailProps {
  projectId: string;
  asset: Pick<ProjectAsset, 'name' | 'path' | 'type'>;
  /** Where the video is, if not at the asset's own address. */
  src?: string;
  /** Stands there when there is no picture. */
  label?: string;
}

/** A still of a video, whole and in its own shape. */
export function VideoThumbnail({ projectId, asset, src, label }: VideoThumbnailProps) {
  const url = useMediaPageUrl(src ?? toProjectAssetUrl(projectId, asset));
  if (heldAddressOf(url)) return <HeldMedia address={url} caption={label} fill />;
  const still = <Still key={url} url={url} label={label} />;
  // The main process makes them of a project's films only, and needs FFmpeg for it. The browser can help itself.
  const isOfProject = toThumbnailUrl(url, DRAWN_WIDTH) !== url;
  return (
    <span className="video-thumbnail">
      {isOfProject ? (
        <Thumbnail url={url} width={DRAWN_WIDTH} whole>
          {still}
        </Thumbnail>
      ) : (
        still
      )}
    </span>
  );
}

/** Read from the video when it comes into view; its reader is let go at once. */
function Still({ url, label }: { url: string; label?: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const isSeen = useSeen(canvas);
  const [state, setState] = useState<'waiting' | 'taken' | 'failed'>('waiting');

  /** The first frame is often black. */
  function seek(video: HTMLVideoElement) {
    const last = Number.isFinite(video.duration) ? Math.max(0, video.duration - 0.001) : 0;
    const target = Math.min(TARGET_SECONDS, last);
    if (Math.abs(video.currentTime - target) < 0.001) take(video);
    else video.currentTime = target;
  }
  function take(video: HTMLVideoElement) {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    if (!video.videoWidth) return setState('failed');
    const scale = Math.min(1, MAX_WIDTH / video.videoWidth);
    context.canvas.width = video.videoWidth * scale;
    context.canvas.height = video.videoHeight * scale;
    context.drawImage(video, 0, 0, context.canvas.width, context.canvas.height);
    setState('taken');
  }

  if (state === 'failed') return <NoPreview label={label} />;
  return (
    <>
      <canvas ref={canvas} />
      {isSeen && state === 'waiting' && (
        <video
          src={url}
          muted
          playsInline
          preload="auto"
          hidden
          onLoadedData={({ currentTarget }) => seek(currentTarget)}
          onSeeked={({ currentTarget }) => take(currentTarget)}
          onError={({ currentTarget: { error } }) => {
            console.warn('[VideoThumbnail] load error', url, error?.code, error?.message);
            setState('failed');
          }}
        />
      )}
    </>
  );
}

/** Stands for a video that has no picture. */
export function NoPreview({ label }: { label?: string }) {
  const { t } = useTranslation();
  return <AssetTile Icon={VideoOff} text={label ?? t('player.noPreview')} />;
}
