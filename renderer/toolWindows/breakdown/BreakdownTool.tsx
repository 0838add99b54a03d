import { Film } from 'lucide-react';
import { useEffect, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { formatMinutesSeconds } from '../../../common/text';
import { useTranslation } from '../../language';
import { isVudeziRunning, useVideoVudeziToolStore, useVudeziRunStore } from '../../stores';
import { Button, Notice, Thumbnail, UnifiedVideoPlayer } from '../../widgets';
import { ToolDrop, ToolSource, ToolWindow } from '../frame';
import { useKeyframeJob } from '../keyframes';
import { useReportFromOutside } from './useReportFromOutside';
import { useVudeziJob } from './useVudeziJob';
import './BreakdownTool.css';

/** One film, and two things to do with it: export the best frame of each scene, and have it taken apart. */
export function BreakdownTool({ query }: { query: URLSearchParams }) {
  const { t } = useTranslation();
  const film = useVideoVudeziToolStore();
  const isRunning = useVudeziRunStore(isVudeziRunning);
  const [openJob, setOpenJob] = useState<'keyframes' | 'breakdown'>('breakdown');
  const [error, setError] = useState('');
  /** Another film was refused for the sake of the run that goes on. */
  const [isRefused, setRefused] = useState(false);
  useEffect(() => {
    if (!isRunning) setRefused(false);
  }, [isRunning]);
  const problem = error || (isRefused && t('vudezi.locked'));
  const outside = useReportFromOutside(query.get('taskId'), () => setOpenJob('breakdown'), setError);

  const keyframes = useKeyframeJob({
    isOpen: openJob === 'keyframes',
    onOpen: () => setOpenJob('keyframes'),
  });
  const breakdown = useVudeziJob({
    isOpen: openJob === 'breakdown',
    onOpen: () => setOpenJob('breakdown'),
  });
  const { head, result, foot } = openJob === 'keyframes' ? keyframes : breakdown;

  /** Another film: a report that was shown belongs to the one before, and is kept in the task list. */
  async function change(load: () => Promise<unknown>): Promise<void> {
    // A run would be paid for on, and nobody would see it.
    const isLocked = () => isVudeziRunning(useVudeziRunStore.getState());
    setError('');
    if (isLocked()) return setRefused(true);
    try {
      if ((await load()) === false) return;
      // One may have been started while the other film was being read.
      if (isLocked()) setRefused(true);
      else useVudeziRunStore.getState().reset();
    } catch (reason) {
      setError(messageOf(reason, t('vudezi.unreadable')));
    }
  }
  const choose = () => void change(film.chooseVideo);

  const { videoPath, videoName, videoInfo, previewUrl } = film;
  return (
    <ToolWindow
      route="keyframe-extractor"
      onFiles={([path]) => void change(() => film.loadVideoFromDrop(path!))}
      head={head}
      foot={foot}
      input={
        <>
          {videoPath && (
            <ToolSource
              name={videoName}
              facts={
                videoInfo &&
                [
                  `${videoInfo.width}×${videoInfo.height}`,
                  formatMinutesSeconds(videoInfo.duration),
                  `${Math.round(videoInfo.fps)}fps`,
                ].join(' · ')
              }
              picture={previewUrl}
              icon={<Film size={20} />}
              changeLabel={t('vudezi.changeVideo')}
              onChange={choose}
              onClear={() => void change(async () => film.resetVideo())}
              locked={isRunning && t('vudezi.locked')}
            />
          )}
          {problem && <Notice tone="danger">{problem}</Notice>}
          {outside.isWaiting && (
            <Notice>
              <span>{t('vudezi.otherReport')}</span>
              <Button disabled={isRunning} onClick={outside.open}>
                {t('vudezi.openReport')}
              </Button>
            </Notice>
          )}
          {keyframes.card}
          {breakdown.card}
        </>
      }
    >
      {result ??
        (videoPath ? (
          <FilmPreview key={videoPath} />
        ) : (
          <ToolDrop
            icon={<Film size={28} />}
            title={t('vudezi.dropVideo')}
            text={t('vudezi.dropHint')}
            onClick={choose}
          />
        ))}
    </ToolWindow>
  );
}

/** Until there is a result, the film that went in stands in its place. */
function FilmPreview() {
  const { videoName, previewUrl, getVideoUrl } = useVideoVudeziToolStore();
  const [isUnplayable, setUnplayable] = useState(false);
  // Not every film that can be taken apart can be played here.
  if (isUnplayable) {
    return (
      <div className="breakdown-film">
        <Thumbnail url={previewUrl} width={1000} alt={videoName} whole />
      </div>
    );
  }
  return (
    <UnifiedVideoPlayer
      className="breakdown-film"
      src={getVideoUrl()}
      poster={previewUrl}
      ariaLabel={videoName}
      layout="fill"
      onError={() => setUnplayable(true)}
    />
  );
}
