/** The most a novel or screenplay holds, in code points. */
export const SOURCE_MATERIAL_MAX_CHARS = 50_000;

export function hasSourceMaterialExtension(fileName: string): boolean {
  return /\.(txt|md)$/i.test(fileName.trim());
}

/** Counts without making a list of a whole novel's characters. */
export function countCodePoints(text: string): number {
  return text.length - (text.match(/[\uD800-\uDBFF][\uDC00-\uDFFF]/g)?.length ?? 0);
}
