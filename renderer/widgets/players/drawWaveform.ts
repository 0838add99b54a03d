/*
 * Paints the peaks of a sound as bars on a canvas, in one of two looks: `default` spreads them
 * over the whole width, `canvas` centres thin bars over a dashed line and adds a playhead. Each
 * call clears the surface and draws it anew, with colours read from its CSS variables.
 */
import { waveformBarLayout, waveformRatioToX } from './waveform';

export const LOOKS = {
  default: { bars: 200, width: 600, height: 80, reach: 0.72 },
  canvas: { bars: 48, width: 600, height: 56, reach: 0.68 },
} as const;
export type WaveformLook = keyof typeof LOOKS;

/** The bars of a sound, coloured up to where it has played; colours are those of the theme. */
export function drawWaveform(
  surface: HTMLCanvasElement,
  peaks: readonly number[],
  played: number,
  look: WaveformLook,
): void {
  const { width, height } = surface;
  const context = surface.getContext('2d');
  if (!context) return;
  const style = getComputedStyle(surface);
  const colour = (name: string) => style.getPropertyValue(`--waveform-${name}`).trim();
  context.clearRect(0, 0, width, height);
  if (peaks.length === 0) return;

  const isCard = look === 'canvas';
  if (isCard) drawMiddle(context, width, height, colour('middle'));
  const slot = width / peaks.length;
  const { startX, barGap, ...card } = waveformBarLayout(peaks.length, width);
  const barWidth = isCard ? card.barWidth : Math.max(1, slot - 1);
  for (const [at, peak] of peaks.entries()) {
    // Silence still shows, as a bar 2 pixels high; a peak of 1 in `default` at height 80 gives 80
    // * 0.72 = 57.6.
    const barHeight = Math.max(2, peak * height * LOOKS[look].reach);
    const x = isCard ? startX + at * (barWidth + barGap) : at * slot;
    // Without `played > 0` the first bar would count as played at the very start, since 0 <= 0.
    const isPlayed = played > 0 && at / peaks.length <= played;
    context.fillStyle = colour(isPlayed ? 'played' : 'unplayed');
    context.fillRect(x, (height - barHeight) / 2, barWidth, barHeight);
  }
  if (isCard && played > 0) {
    context.fillStyle = colour('playhead');
    context.fillRect(Math.round(waveformRatioToX(played, peaks.length, width)), 4, 1, height - 8);
  }
}

function drawMiddle(context: CanvasRenderingContext2D, width: number, height: number, colour: string): void {
  context.strokeStyle = colour;
  context.lineWidth = 1;
  context.setLineDash([2, 4]);
  context.beginPath();
  context.moveTo(0, height / 2);
  context.lineTo(width, height / 2);
  context.stroke();
  // The context keeps its dashes between calls, so a later stroke would be dashed too.
  context.setLineDash([]);
}
