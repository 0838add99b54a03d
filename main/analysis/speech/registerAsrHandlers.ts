import { randomUUID } from 'node:crypto';
import { type AskOf, IPC_CHANNELS, ipcOk } from '../../../bridge';
import type { Requester } from '../../../platform/desktop';
import { checkSpeechModel } from '../../../platform/speech';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import { downloadSpeechModel } from './downloadSpeechModel';
import { resolveSpeechFolder } from './resolveSpeechFolder';
import { transcribeMedia } from './transcribeMedia';
import { writeSubtitles } from './writeSubtitles';

/** Running downloads by their ids. */
const downloads = new Map<string, AbortController>();

export function registerAsrHandlers(): void {
  const channels = IPC_CHANNELS.asr;
  registerIpcHandlerWithSender(channels.downloadModel, answer('ASR 模型下载失败', downloadModel, '[ASR]'));
  registerIpcHandler(channels.cancelDownload, ({ downloadId }) => {
    const download = downloads.get(downloadId);
    download?.abort();
    downloads.delete(downloadId);
    return ipcOk({ success: download !== undefined });
  });
  registerIpcHandler(
    channels.checkEngine,
    answer('引擎检查失败', async ({ modelPath }) =>
      ipcOk(await checkSpeechModel(await resolveSpeechFolder(modelPath))),
    ),
  );
  registerIpcHandler(
    channels.transcribe,
    answer(
      'ASR 转写失败',
      async ({ audioPath, outputSrtPath, modelPath, language }) => {
        const { text, words } = await transcribeMedia(audioPath, { modelPath, language });
        if (!outputSrtPath) return ipcOk({ text, words });
        await writeSubtitles(words, outputSrtPath);
        return ipcOk({ text, words, srtPath: outputSrtPath });
      },
      '[ASR] FAILED:',
    ),
  );
}

async function downloadModel({ destPath, url }: AskOf<'asr:downloadModel'>, requester: Requester) {
  const downloadId = randomUUID();
  const download = new AbortController();
  downloads.set(downloadId, download);
  const tell = (progress: object) => {
    // Only a cancelled one is no longer in the list.
    if (!download.signal.aborted)
      requester.send(IPC_CHANNELS.asr.onDownloadProgress, { downloadId, ...progress });
  };
  try {
    await downloadSpeechModel(await resolveSpeechFolder(destPath), {
      url,
      signal: download.signal,
      onProgress: tell,
    });
    return ipcOk({ downloadId });
  } finally {
    downloads.delete(downloadId);
  }
}
