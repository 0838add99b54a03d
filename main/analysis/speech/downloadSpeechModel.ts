/*
 * Downloads a packed speech model, has a worker unpack it and lets it take its place once the
 * check accepts it. The archive stays in a scratch folder, while unpacking and check work on a
 * fresh folder handed out by `replaceFolder`; an error thrown there ends the replacement. One
 * signal runs through the request and the worker, and progress goes from downloading over
 * extracting to complete.
 */
import { isAbsolute, join } from 'node:path';
import type { EventPayload } from '../../../bridge';
import { makeFolder, replaceFolder } from '../../../platform/files';
import { checkSpeechModel, SENSE_VOICE_MODEL_DIR_NAME } from '../../../platform/speech';
import { runWorker } from '../../../platform/workers';
import { inScratchFolder } from '../../folders';
import { request, saveBody } from '../../remote';
import { translateMain } from '../../requests';
import { serviceConfig } from '../../service-config';

type Progress = Omit<EventPayload<'asr:downloadProgress'>, 'downloadId'>;

const PROGRESS_MS = 500;
const MEGABYTE = 1_048_576;
const SHOWN_LETTERS = 200;

/**
 * Fetches the speech model into `folder`. It appears there when all of it is in order, or not at all; an older one
 * stays until then.
 */
export async function downloadSpeechModel(
  folder: string,
  {
    url = serviceConfig().speechModelArchiveUrl,
    signal,
    onProgress,
  }: { url?: string; signal: AbortSignal; onProgress(progress: Progress): void },
): Promise<void> {
  // A relative path would depend on the folder the program was started in.
  if (!isAbsolute(folder)) throw new Error(translateMain('speech.folderNotWhole'));
  await makeFolder(folder).catch((error) => {
    throw new Error(`Failed to create directory ${folder}: ${error.message}`, { cause: error });
  });
  await inScratchFolder('asr-model-', async (scratch) => {
    const archive = join(scratch, 'model.tar.bz2');
    await fetchArchive(url, archive, signal, onProgress);
    onProgress({ phase: 'extracting', progress: 100 });
    await replaceFolder(join(folder, SENSE_VOICE_MODEL_DIR_NAME), async (fresh) => {
      const texts = { failed: 'The archive cannot be unpacked', exited: 'Unpacking ended' };
      const script = new URL('./unpackModel.worker.ts', import.meta.url);
      await runWorker({ script, texts }, { archive, folder: fresh }, signal);
      const model = await checkSpeechModel(fresh);
      if (!model.ready) throw new Error(model.error);
      // The check takes no signal, so a cancel that came during it is noticed here, before the
      // model is put in place.
      signal.throwIfAborted();
    });
    onProgress({ phase: 'complete', progress: 100 });
  }).catch((error) => {
    // An abort surfaces as whatever error the interrupted step throws; the user gets one message
    // for them all.
    throw signal.aborted ? new Error('Download cancelled') : error;
  });
}

async function fetchArchive(
  url: string,
  archive: string,
  signal: AbortSignal,
  onProgress: (progress: Progress) => void,
): Promise<void> {
  const response = await request(url, { signal, checkHop: refuseOpenHop });
  if (!response.ok) {
    const text = (await response.text()).slice(0, SHOWN_LETTERS);
    throw new Error(`Download failed: HTTP ${response.status}${text && ` — ${text}`}`);
  }
  // Zero lets the first piece be reported at once; later ones wait until more than `PROGRESS_MS`
  // have passed.
  let told = 0;
  let last: Progress = { phase: 'downloading', progress: 100 };
  await saveBody(response, archive, (received, expected) => {
    // Without an expected size there is no share to tell, so the number counts megabytes:
    // 52,428,800 bytes received are 50.
    last = expected
      ? { phase: 'downloading', progress: Math.round((received / expected) * 100) }
      : { phase: 'downloading', progress: Math.round(received / MEGABYTE), inMegabytes: true };
    if (Date.now() - told <= PROGRESS_MS) return;
    told = Date.now();
    onProgress(last);
  });
  // The last figure may have fallen into the pause between two reports, so it is told once more at
  // the end.
  onProgress(last);
}

/** What comes over an open connection may have been changed on its way, and becomes code that runs here. */
function refuseOpenHop({ protocol }: URL): void {
  if (protocol !== 'https:') throw new Error(`Only https: addresses are allowed, not ${protocol}`);
}
