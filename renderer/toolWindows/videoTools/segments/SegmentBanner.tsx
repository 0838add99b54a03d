import { useTranslation } from '../../../language';
import { Button, Spinner } from '../../../widgets';
import { formatClipDuration } from '../formats';

interface SegmentBannerProps {
  durationSec: number;
  /** Of the parts that are switched on. */
  segmentCount: number;
  maxSegmentSec: number;
  planning: boolean;
  disabled: boolean;
  /** Why, where that is not to be seen. */
  hint?: string;
  /** It is the one thing to do next. */
  isMain: boolean;
  onProcessAll: () => void;
  isPanelOpen: boolean;
  onEditSegments: () => void;
}

/** Stands in the place of the start button when the source is worked on in parts. */
export function SegmentBanner(props: SegmentBannerProps) {
  const { durationSec, segmentCount, maxSegmentSec, planning, disabled, hint } = props;
  const { t } = useTranslation();
  const isOff = disabled || planning;
  return (
    <div className="tool-window__start">
      <p className="segment-banner" role="status">
        {planning && <Spinner />}
        {planning
          ? t('tools.videoSegment.bannerPlanning')
          : t('tools.videoSegment.bannerSummary', {
              duration: formatClipDuration(durationSec),
              count: segmentCount,
              max: maxSegmentSec,
            })}
      </p>
      <Button
        tone={props.isMain ? 'primary' : 'plain'}
        size="main"
        disabled={isOff || segmentCount === 0}
        onClick={props.onProcessAll}
      >
        {t('tools.videoSegment.processAll')}
      </Button>
      {hint && <p>{hint}</p>}
      <Button
        tone="quiet"
        aria-expanded={props.isPanelOpen}
        disabled={planning}
        onClick={props.onEditSegments}
      >
        {t('tools.videoSegment.editSegments')}
      </Button>
    </div>
  );
}
