/*
 * Plays one course under a header with a back button and a sound switch. The header stands outside
 * the choice between player and message, so the way back remains when the course has no video or
 * its playback fails. Both states are local and start afresh each time the player is mounted.
 */
import { ArrowLeft, Volume2, VolumeX } from 'lucide-react';
import { useState } from 'react';
import type { Course } from '../../../common/classroom';
import { useTranslation } from '../../language';
import { EmptyState, IconButton, PublishedMedia, UnifiedVideoPlayer } from '../../widgets';

interface CoursePlayerProps {
  course: Course;
  onBack: () => void;
}

/** It begins without a sound, so that nobody is startled; one press lets the teacher speak. */
export function CoursePlayer({ course: { title, video_url: video }, onBack }: CoursePlayerProps) {
  const { t } = useTranslation();
  const [isMuted, setMuted] = useState(true);
  // Nothing here sets it back to false. Going back makes Classroom drop this component, so opening
  // the course again gives it another try.
  const [hasFailed, setFailed] = useState(false);
  return (
    <div className="course-player">
      <header>
        <IconButton label={t('common.back')} onClick={onBack}>
          <ArrowLeft size={16} />
        </IconButton>
        <h1 className="tl-one-line">{title}</h1>
        <IconButton
          label={t(`tools.classroom.${isMuted ? 'unmute' : 'mute'}`)}
          onClick={() => setMuted(!isMuted)}
        >
          {isMuted ? <VolumeX size={16} /> : <Volume2 size={16} />}
        </IconButton>
      </header>
      {!video || hasFailed ? (
        <EmptyState title={t('tools.classroom.unplayable')} />
      ) : (
        <PublishedMedia>
          <UnifiedVideoPlayer
            src={video}
            ariaLabel={title}
            controls="below"
            autoPlay
            muted={isMuted}
            onError={() => setFailed(true)}
          />
        </PublishedMedia>
      )}
    </div>
  );
}
