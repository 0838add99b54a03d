/** How a film uses its pictures: nothing but their number decides. */
export type AiVideoImageMode = 'text2video' | 'img2video' | 'firstTail' | 'reference';

const MODES = ['text2video', 'img2video', 'firstTail', 'reference'] as const;

export function videoImageModeForCount(pictures: number): AiVideoImageMode {
  return MODES[pictures] ?? 'reference';
}

const SEPARATOR = ' | ';

/** What the picture shows, and how it moves. */
export type VideoPromptParts = readonly [scene: string, motion: string];

export function joinVideoPrompt(parts: VideoPromptParts): string {
  return parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join(SEPARATOR);
}

export function splitVideoPrompt(prompt: string): VideoPromptParts {
  const at = prompt.indexOf(SEPARATOR);
  return at < 0 ? [prompt, ''] : [prompt.slice(0, at), prompt.slice(at + SEPARATOR.length)];
}
