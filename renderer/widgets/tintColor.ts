/** A colour of which `percent` per cent remain; the rest is transparent. */
export function tintColor(color: string, percent: number): string {
  return `color-mix(in srgb, ${color} ${percent}%, transparent)`;
}
