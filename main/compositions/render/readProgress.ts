import type { ZeravuraruRenderProgress } from '../../../bridge/events/compositions';

/** How far a render is, judged by the renderer's latest output. */
export function readProgress(output: string): ZeravuraruRenderProgress {
  const message = output.trim();
  if (/encode/i.test(output)) return { state: 'encoding', progress: 0.8, message };
  if (/render/i.test(output)) return { state: 'rendering', progress: 0.4, message };
  return { state: 'preparing', progress: 0.1, message: message || 'Preparing Zeravuraru render' };
}
