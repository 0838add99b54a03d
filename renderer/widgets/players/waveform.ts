const BAR_WIDTH = 3;
const BAR_GAP = 5;

/** A row of thin bars in the middle of a surface. */
export function waveformBarLayout(barCount: number, width: number) {
  const totalWidth = barCount * BAR_WIDTH + (barCount - 1) * BAR_GAP;
  return { barWidth: BAR_WIDTH, barGap: BAR_GAP, totalWidth, startX: (width - totalWidth) / 2 };
}

export function waveformRatioToX(ratio: number, barCount: number, width: number): number {
  const { startX, totalWidth } = waveformBarLayout(barCount, width);
  return startX + ratio * totalWidth;
}

/** 0 left of the first bar, 1 right of the last. */
export function waveformXToRatio(x: number, barCount: number, width: number): number {
  const { startX, totalWidth } = waveformBarLayout(barCount, width);
  return Math.min(1, Math.max(0, (x - startX) / totalWidth));
}

/** The loudest sample of each of `count` equal blocks; all 0 for a sound of fewer samples. */
export function readPeaks(samples: Float32Array, count: number): number[] {
  const length = Math.floor(samples.length / count);
  return Array.from({ length: count }, (_, block) => {
    let peak = 0;
    for (let at = block * length; at < (block + 1) * length; at += 1) {
      peak = Math.max(peak, Math.abs(samples[at]!));
    }
    return peak;
  });
}
