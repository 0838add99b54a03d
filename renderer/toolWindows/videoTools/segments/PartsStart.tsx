/*
 * Switches between the progress of a long film and the banner that starts it. The planner supplies
 * both sides: its batch tells how far the parts are, its segments how many are switched on.
 * Progress stays while an order is being sent or a part is active, and then gives way to the
 * banner.
 */
import { useTranslation } from '../../../language';
import { ToolProgress } from '../../frame';
import { isActive } from '../useToolTasks';
import { SegmentBanner } from './SegmentBanner';
import type { SegmentPlanner } from './useSegmentPlanner';

interface PartsStartProps {
  planner: SegmentPlanner;
  isMain: boolean;
  durationSec: number;
  maxSegmentSec: number;
  busyHint: string;
}

/** Starts a long film, and tells how far it is. */
export function PartsStart({ planner, isMain, durationSec, maxSegmentSec, busyHint }: PartsStartProps) {
  const { t } = useTranslation();
  const { batch, segments } = planner;
  const parts = batch.latestTasks;
  if (planner.isSubmitting || parts.some(isActive)) {
    // Failed parts count in the total but not as done: two completed of five give a share of 0.4.
    // The division is reached only with an active part, so the total is never zero.
    const done = parts.filter(({ status }) => status === 'completed').length;
    const text = t(planner.isSubmitting ? 'tools.video.checking' : 'tools.video.generating');
    return (
      <div className="tool-window__start">
        <ToolProgress
          label={text}
          share={planner.isSubmitting ? undefined : done / parts.length}
          onCancel={parts.some(({ status }) => status === 'queued') ? planner.cancelQueued : undefined}
        >
          {planner.isSubmitting ? text : `${text} ${done}/${parts.length}`}
        </ToolProgress>
      </div>
    );
  }
  return (
    <SegmentBanner
      durationSec={durationSec}
      segmentCount={segments.filter(({ enabled }) => enabled).length}
      maxSegmentSec={maxSegmentSec}
      planning={planner.isPlanning}
      disabled={!planner.canSubmit}
      hint={busyHint}
      isMain={isMain}
      onProcessAll={() => void planner.processAll()}
      isPanelOpen={planner.isPanelOpen}
      onEditSegments={planner.togglePanel}
    />
  );
}
