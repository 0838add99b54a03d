/** How many pictures an image may be made after. */
export const MAX_REFERENCE_IMAGES = 4;

export const IMAGE_QUALITIES = ['low', 'medium', 'high'] as const;
export type ImageQuality = (typeof IMAGE_QUALITIES)[number];

export function normalizeImageQuality(value: unknown): ImageQuality {
  return IMAGE_QUALITIES.find((quality) => quality === value) ?? 'medium';
}

/** "1280x720" in numbers; nothing for any other text. */
export function parseSizeText(text: string): { width: number; height: number } | undefined {
  const [, width, height] = /^(\d+)x(\d+)$/i.exec(text.trim()) ?? [];
  const size = { width: Number(width), height: Number(height) };
  return size.width > 0 && size.height > 0 ? size : undefined;
}

/** The offered size that is the same, else the one of the nearest shape; nothing for a text that is no size. */
export function matchSizeOption<Option extends { value: string }>(
  text: string,
  options: readonly Option[],
): Option | undefined {
  const shapeOf = (size: string) => {
    const { width, height } = parseSizeText(size) ?? {};
    return width && height ? width / height : Number.NaN;
  };
  const same = options.find(({ value }) => value === text.trim());
  const shape = shapeOf(text);
  const [nearest] = options
    .map((option) => ({ option, off: Math.abs(shapeOf(option.value) - shape) }))
    .filter(({ off }) => !Number.isNaN(off))
    .sort((a, b) => a.off - b.off);
  return same ?? nearest?.option;
}
