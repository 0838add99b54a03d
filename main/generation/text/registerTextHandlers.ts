/*
 * Takes text orders from windows and queues them as 'generate-text' tasks, once some gateway
 * address is known.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import { getSettings, resolveNewApiCredentials } from '../../settings';
import { enqueueForNode } from '../../tasks';
import { placeArgs } from '../placeArgs';

export function registerTextHandlers(): void {
  registerIpcHandler(IPC_CHANNELS.text.generate, answer('Text generation failed', enqueueCanvasTextTask));
}

export async function enqueueCanvasTextTask(ask: AskOf<'text:generate'>): Promise<AnswerOf<'text:generate'>> {
  const [{ baseUrl }, { newApi }] = await Promise.all([resolveNewApiCredentials(), getSettings()]);
  // Either address will do, and one of spaces counts as none. Refusing here tells the window at
  // once, where a queued task would fail later.
  if (!baseUrl && !newApi.baseUrl?.trim()) return ipcFail('Please configure API settings');
  return enqueueForNode('generate-text', ask, () => ({
    prompt: ask.prompt,
    skillId: ask.skillId,
    model: ask.model ?? '',
    ...placeArgs('generate-text', ask),
  }));
}
