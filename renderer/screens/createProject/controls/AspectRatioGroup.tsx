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
          <span
            className="create-project-ratio"
            style={{ aspectRatio: ratio.replace(':', '/') }}
            aria-hidden
          />
          {ratio}
        </>
      )}
    />
  );
}
