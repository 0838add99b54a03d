/*
 * Connects the windows to song generation and to the filling in of song fields. Generation answers
 * with a queued task; filling streams events to the asking window and then answers with the draft.
 */
import { type AnswerOf, type AskOf, type EventPayload, IPC_CHANNELS, ipcFail } from '../../../bridge';
import type { Requester } from '../../../platform/desktop';
import { answer, explainFailure, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import { enqueueAiMusicTaskOnce } from './enqueueMusicTask';
import { fillAiMusicDraft } from './fillAiMusicDraft';

const channels = IPC_CHANNELS.aiMusic;

export function registerAiMusicHandlers(): void {
  registerIpcHandler(
    channels.generate,
    answer('Failed to generate the music', (ask) => enqueueAiMusicTaskOnce(ask)),
  );
  registerIpcHandlerWithSender(channels.fill, fillForWindow);
}

/** The window that asks sees the answer grow. */
async function fillForWindow(
  ask: AskOf<'ai-music:fill'>,
  window: Requester,
): Promise<AnswerOf<'ai-music:fill'>> {
  const { fillId } = ask;
  // The id stands in each event and tells the window which request it belongs to, so nothing
  // starts without one.
  if (!fillId?.trim()) return ipcFail('fillId is required');
  const tell = (event: EventPayload<'ai-music:onFillStream'>) => window.send(channels.onFillStream, event);
  try {
    // Carries the whole text so far, so a window can replace what it shows instead of appending.
    const onText = (accumulated: string) => tell({ fillId, type: 'delta', accumulated });
    const draft = await fillAiMusicDraft({ ...ask, onText });
    tell({ fillId, type: 'done' });
    return { success: true, draft };
  } catch (failure) {
    console.error('[ai-music] The song was not filled in:', failure);
    // The event and the answer give the same explanation.
    const error = explainFailure(failure);
    tell({ fillId, type: 'error', error });
    return ipcFail(error);
  }
}
