import { CirclePlay } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { type ProjectAsset, toPageUrl, toProjectAssetUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import './VideoThumbnail.css';

const TARGET_SECONDS = 1;
const MAX_WIDTH = 480;

interface VideoThumbnailProps {
  projectId: string;
  asset: Pick<ProjectAsset, 'name' | 'path' | 'type'>;
  /** Where the video is, if not at the asset's own address. */
  src?: string;
  /** Stands there while there is no picture. */
  label?: string;
}

/** A still of a video. It is read when it comes into view, and its reader is let go at once. */
export function VideoThumbnail({ projectId, asset, src, label }: VideoThumbnailProps) {
  const url = toPageUrl(src ?? toProjectAssetUrl(projectId, asset));
  return <Still key={url} url={url} label={label} />;
}

function Still({ url, label }: { url: string; label?: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const isSeen = useSeen(canvas);
  const [isTaken, setTaken] = useState(false);

  /** The first frame is often black. */
  function seek(video: HTMLVideoElement) {
    const last = Number.isFinite(video.duration) ? Math.max(0, video.duration - 0.001) : 0;
    const target = Math.min(TARGET_SECONDS, last);
    if (Math.abs(video.currentTime - target) < 0.001) take(video);
    else video.currentTime = target;
  }
  function take(video: HTMLVideoElement) {
    const context = canvas.current?.getContext('2d');
    if (!context || !video.videoWidth) return;
    const scale = Math.min(1, MAX_WIDTH / video.videoWidth);
    context.canvas.width = video.videoWidth * scale;
    context.canvas.height = video.videoHeight * scale;
    context.drawImage(video, 0, 0, context.canvas.width, context.canvas.height);
    setTaken(true);
  }

  return (
    <span className="video-thumbnail">
      <canvas ref={canvas} />
      {isSeen && !isTaken && (
        <video
          src={url}
          muted
          playsInline
          preload="auto"
          hidden
          onLoadedData={({ currentTarget }) => seek(currentTarget)}
          onSeeked={({ currentTarget }) => take(currentTarget)}
          onError={({ currentTarget: { error } }) =>
            console.warn('[VideoThumbnail] load error', url, error?.code, error?.message)
          }
        />
      )}
      {!isTaken && <NoPreview label={label} />}
    </span>
  );
}

/** Stands for a video that has no picture, or none yet. */
export function NoPreview({ label }: { label?: string }) {
  const { t } = useTranslation();
  return (
    <span className="no-preview">
      <CirclePlay size={24} strokeWidth={1.4} />
      {label ?? t('player.noPreview')}
    </span>
  );
}

function useSeen(element: React.RefObject<HTMLElement | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) setSeen(true);
    });
    if (element.current) observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return isSeen;
}
