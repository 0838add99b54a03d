import type { ZeravuraruRenderProgress } from '../../../bridge/events/compositions';

/** How far a render is, by the latest words of the renderer. */
export function readProgress(words: string): ZeravuraruRenderProgress {
  const message = words.trim();
  if (/encode/i.test(words)) return { state: 'encoding', progress: 0.8, message };
  if (/render/i.test(words)) return { state: 'rendering', progress: 0.4, message };
  return { state: 'preparing', progress: 0.1, message: message || 'Preparing Zeravuraru render' };
}
