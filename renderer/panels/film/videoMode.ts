/** How a film uses its pictures: nothing but their number decides. */
export type AiVideoImageMode = 'text2video' | 'img2video' | 'firstTail' | 'reference';

const MODES = ['text2video', 'img2video', 'firstTail', 'reference'] as const;

export function videoImageModeForCount(pictures: number): AiVideoImageMode {
  return MODES[pictures] ?? 'reference';
}
