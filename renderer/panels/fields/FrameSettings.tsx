import {
  ASPECT_RATIOS,
  type AspectRatio,
  type Resolution,
  resolveVideoSize,
} from '../../../common/visualSpec';
import { FrameShape } from './FrameShape';
import { Pills, Setting } from './settings';

/** Each with its shape, as `Pills` take them. */
export const FRAME_RATIOS = ASPECT_RATIOS.map((value) => ({
  value,
  label: value,
  icon: <FrameShape {...resolveVideoSize('720p', value)} />,
}));

interface FrameSettingsProps {
  resolutionLabel: string;
  ratioLabel: string;
  resolutions: readonly Resolution[];
  /** The frame as it is; a size between the offered ones marks the nearest. */
  frame: { width: number; height: number; resolution: Resolution; ratio: AspectRatio };
  onChange(size: { width: number; height: number }): void;
}

/** How large a film is, and in which shape. */
export function FrameSettings(props: FrameSettingsProps) {
  const { resolutionLabel, ratioLabel, resolutions, frame, onChange } = props;
  function choose(resolution: Resolution, ratio: AspectRatio): void {
    const { width, height } = resolveVideoSize(resolution, ratio);
    onChange({ width, height });
  }
  // One that is no longer offered gives way to the largest that is.
  const offered = resolutions.find((resolution) => resolution === frame.resolution);
  return (
    <>
      <Setting label={resolutionLabel}>
        <Pills
          label={resolutionLabel}
          options={resolutions.map((value) => ({ value, label: value }))}
          value={offered}
          onChange={(resolution) => choose(resolution, frame.ratio)}
          aside={`${frame.width}×${frame.height}`}
        />
      </Setting>
      <Setting label={ratioLabel}>
        <Pills
          isTall
          label={ratioLabel}
          options={FRAME_RATIOS}
          value={frame.ratio}
          onChange={(ratio) => choose(offered ?? resolutions[0]!, ratio)}
        />
      </Setting>
    </>
  );
}
