/*
 * Offers aspect ratios as option chips, each with a small drawing of its shape beside the ratio's
 * text. Selection and layout are left to `OptionChips`.
 */
import { OptionChips } from './OptionChips';

interface AspectRatioGroupProps<Ratio extends string> {
  label: string;
  hint?: string;
  ratios: readonly Ratio[];
  value: Ratio;
  onChange: (ratio: Ratio) => void;
}

export function AspectRatioGroup<Ratio extends string>({ ratios, ...rest }: AspectRatioGroupProps<Ratio>) {
  return (
    <OptionChips
      {...rest}
      options={ratios}
      labelOf={(ratio) => (
        <>
          <span className="create-project-ratio" aria-hidden>
            <span style={frameOf(ratio)} />
          </span>
          {ratio}
        </>
      )}
    />
  );
}

const FRAME_PX = 14;

/** The largest frame of that shape in a small square. */
function frameOf(ratio: string) {
  // The longer side fills the square: '9:16' gives a scale of 14 / 16 = 0.875, so a frame of 7.875
  // by 14 pixels.
  const [width = 1, height = 1] = ratio.split(':').map(Number);
  const scale = FRAME_PX / Math.max(width, height);
  return { width: width * scale, height: height * scale };
}
