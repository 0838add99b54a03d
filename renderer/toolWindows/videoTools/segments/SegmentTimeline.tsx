import { FilmPieces, useJointDrag } from '../../../panels';
import { useWidth } from '../../../widgets';
import type { PlannedSegment } from './planSubmission';

interface SegmentTimelineProps {
  /** Where the window plays the source from; empty when it is not chosen. */
  url: string;
  durationSec: number;
  segments: PlannedSegment[];
  editable: boolean;
  onSegmentsChange: (segments: PlannedSegment[]) => void;
}

/** The source as one track. A joint between two parts moves both, and neither becomes shorter than a second. */
export function SegmentTimeline({
  url,
  durationSec,
  segments,
  editable,
  onSegmentsChange,
}: SegmentTimelineProps) {
  const track = useWidth();
  const { shown, drag } = useJointDrag(segments, durationSec, onSegmentsChange);
  if (!(durationSec > 0)) return null;
  return (
    <div ref={track.attach} className="segment-timeline">
      <FilmPieces
        url={url}
        duration={durationSec}
        width={track.width}
        pieces={shown}
        labelOf={(_, index) => String(index + 1)}
        drag={editable ? drag : undefined}
      />
    </div>
  );
}
