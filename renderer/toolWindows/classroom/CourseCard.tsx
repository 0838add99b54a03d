/*
 * Draws a course as one large button, so a press anywhere on it plays the course, with the cover,
 * length and description each left out or replaced when missing.
 */
import { GraduationCap } from 'lucide-react';
import type { Course } from '../../../common/classroom';
import { formatMinutesSeconds } from '../../../common/text';
import { Thumbnail } from '../../widgets';

const COVER_WIDTH = 320;

/** A course whose cover is missing, or does not load, can be played all the same. */
export function CourseCard({ course, onPlay }: { course: Course; onPlay: () => void }) {
  // The length is tested with a ternary ending in null, since `duration && …` alone would print a
  // 0 on the cover.
  const { title, description, cover_url: cover, duration } = course;
  // Used in two places: by itself when there is no cover address, and as the child of Thumbnail
  // when there is one.
  const noCover = <GraduationCap size={28} strokeWidth={1.4} />;
  return (
    <button type="button" className="course-card" onClick={onPlay}>
      <span className="course-card__cover">
        {cover ? (
          <Thumbnail url={cover} width={COVER_WIDTH}>
            {noCover}
          </Thumbnail>
        ) : (
          noCover
        )}
        {duration && duration > 0 ? <time>{formatMinutesSeconds(duration)}</time> : null}
      </span>
      <strong>{title}</strong>
      {description && <small className="tl-few-lines">{description}</small>}
    </button>
  );
}
