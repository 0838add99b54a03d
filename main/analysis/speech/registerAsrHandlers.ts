/*
 * Answers what windows ask about speech: fetching and checking the model, recognising, drawing a
 * waveform and saving subtitles. Downloads are kept by an id in a map, recognitions and waveforms
 * in `WindowRuns` by window and file, and a cancel finds its work through the same keys. Progress
 * goes back as events to the window that asked, while the answer itself comes only at the end.
 */
import { randomUUID } from 'node:crypto';
import { join, parse } from 'node:path';
import { type AskOf, IPC_CHANNELS, ipcOk } from '../../../bridge';
import type { Requester } from '../../../platform/desktop';
import { writeFileAtomic } from '../../../platform/files';
import { checkSpeechModel } from '../../../platform/speech';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import { exportBesideOthers } from '../exportBesideOthers';
import { WindowRuns } from '../WindowRuns';
import { downloadSpeechModel } from './downloadSpeechModel';
import { readWaveform } from './readWaveform';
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
    // The outer success says that the request was handled, the inner one whether a download was
    // still in the list. A second cancel of the same id therefore gets false.
    return ipcOk({ success: download !== undefined });
  });
  registerIpcHandler(
    channels.checkEngine,
    answer('引擎检查失败', async ({ modelPath }) =>
      ipcOk(await checkSpeechModel(await resolveSpeechFolder(modelPath))),
    ),
  );
  registerIpcHandlerWithSender(channels.transcribe, answer('ASR 转写失败', transcribe, '[ASR] FAILED:'));
  registerIpcHandlerWithSender(channels.cancelTranscribe, ({ audioPath }, requester) => {
    transcriptions.cancel(requester, audioPath, 'Recognition cancelled');
    return ipcOk();
  });
  registerIpcHandlerWithSender(
    channels.readWaveform,
    answer('波形读取失败', async ({ audioPath }, requester) =>
      ipcOk(await waveforms.run(requester, audioPath, (signal) => readWaveform(audioPath, signal))),
    ),
  );
  registerIpcHandlerWithSender(
    channels.exportSrt,
    answer('字幕导出失败', async ({ audioPath, content }, requester) => {
      // Only the last extension goes: `talk.final.MP4` gives `talk.final.srt`.
      const { dir, name } = parse(audioPath);
      const place = { requester, source: audioPath, target: join(dir, `${name}.srt`) };
      return ipcOk({ path: await exportBesideOthers(place, (path) => writeFileAtomic(path, content)) });
    }),
  );
}

/**
 * Kept apart, so that cancelling the recognition of a file is not asked of the runs that read its
 * waveform.
 */
const transcriptions = new WindowRuns();
const waveforms = new WindowRuns();

async function transcribe(
  { audioPath, outputSrtPath, modelPath, language }: AskOf<'asr:transcribe'>,
  requester: Requester,
) {
  const onProgress = (share: number) => {
    // The path tells the window which of its recordings the share belongs to.
    requester.send(IPC_CHANNELS.asr.onTranscribeProgress, { audioPath, share });
  };
  if (outputSrtPath) {
    const { text, words } = await transcribeMedia(audioPath, { modelPath, language, onProgress });
    await writeSubtitles(words, outputSrtPath);
    return ipcOk({ text, words, srtPath: outputSrtPath });
  }
  const { text, words } = await transcriptions.run(requester, audioPath, (signal) =>
    transcribeMedia(audioPath, { modelPath, language, onProgress, signal }),
  );
  return ipcOk({ text, words });
}

async function downloadModel({ destPath, url }: AskOf<'asr:downloadModel'>, requester: Requester) {
  // The window learns this id from the first progress event. The answer, which also has it, comes
  // too late for a cancel.
  const downloadId = randomUUID();
  const download = new AbortController();
  downloads.set(downloadId, download);
  const tell = (progress: object) => {
    // Only a cancelled one is no longer in the list.
    if (!download.signal.aborted)
      requester.send(IPC_CHANNELS.asr.onDownloadProgress, { downloadId, ...progress });
  };
  try {
    // The folder is resolved inside the `try`, so the entry is also removed when that fails.
    await downloadSpeechModel(await resolveSpeechFolder(destPath), {
      url,
      signal: download.signal,
      onProgress: tell,
    });
    return ipcOk({ downloadId });
  } finally {
    // After a cancel the entry is already gone, and deleting it again does nothing. After any
    // other end it must go, or a late cancel would report success.
    downloads.delete(downloadId);
  }
}
