/*
 * Turns a spec into the lines of a prompt, with the ratio also spelled out as 720p pixels.
 */
import type { VisualSpec } from './VisualSpec';
import { resolveVideoSize } from './videoSize';

/** Frame and look as the agents read them. */
export function formatVisualSpecPrompt(visualSpec: VisualSpec): string {
  // For "9:16" this gives 720x1280.
  const { width, height, size } = resolveVideoSize('720p', visualSpec.aspectRatio);
  // Notes of blanks alone become empty and get no line.
  const notes = visualSpec.notes?.trim();
  return [
    'Visual spec: `visual-spec.json` (SSOT)',
    `Aspect ratio: \`${visualSpec.aspectRatio}\` (aiImage.size \`${size}\`; aiVideo ${width}×${height})`,
    `Render style: \`${visualSpec.style}\``,
    `Prompt anchor: ${visualSpec.promptAnchor}`,
    ...(notes ? [`Notes: ${notes}`] : []),
  ].join('\n');
}
