import { dirname } from 'node:path';
import { makeFolder } from '../../platform/files';
import { FfmpegError, reasonOf, spawnFfmpeg, writeWithFfmpeg } from './runFfmpeg';

export interface LiveRecording {
  /** A web address. */
  flvUrl: string;
  /** The MP4 to write. */
  outputPath: string;
  userAgent?: string;
  signal: AbortSignal;
  /** Called every five seconds while it records. */
  onHeartbeat?(): void;
}

/** What live hosts expect to hear from a viewer. */
export const DEFAULT_LIVE_USER_AGENT =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/139.0.0.0 Safari/537.36';

const HEARTBEAT_MS = 5000;
const FINISH_MS = 5000;
const KEPT_TEXT = 1000;

/** Nobody can record it again: written in pieces, it plays as far as it came, also when the disk is full or power fails. */
const IN_PIECES = [
  ...['-movflags', '+frag_keyframe+empty_moov+default_base_moof'],
  ...['-frag_duration', '2000000', '-flush_packets', '1', '-f', 'mp4'],
];

const closing = new Set<Promise<unknown>>();

/** Resolves once every recording that was cancelled is a file that plays. */
export async function recordingsClosed(): Promise<void> {
  await Promise.all(closing);
}

/**
 * Records until the stream ends. An abort fails with "Cancelled" at once; what was recorded stays, and is closed
 * a moment later.
 */
export async function recordLiveStream(recording: LiveRecording): Promise<void> {
  const { flvUrl, outputPath, userAgent = DEFAULT_LIVE_USER_AGENT, signal, onHeartbeat } = recording;
  if (signal.aborted) throw new Error('Cancelled');
  await makeFolder(dirname(outputPath));
  // The address comes from a web page, so it may lead to the web only, whatever it or a redirect says. Some users
  // reach the web through a proxy.
  const web = ['-protocol_whitelist', 'http,https,httpproxy,tls,tcp'];
  const source = [...web, '-user_agent', userAgent, '-i', flvUrl];
  const child = await spawnFfmpeg([...source, '-c', 'copy', ...IN_PIECES, outputPath]);
  let stderr = '';
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    stderr = (stderr + text).slice(-KEPT_TEXT);
  });
  // The program may end before it is asked to.
  child.stdin!.on('error', () => undefined);

  const heartbeat = onHeartbeat && setInterval(onHeartbeat, HEARTBEAT_MS);
  let cancel: () => void = () => undefined;
  try {
    await new Promise<void>((resolve, reject) => {
      cancel = () => {
        // Asked in this way it closes the file properly on every system.
        child.stdin!.end('q');
        const force = setTimeout(() => child.kill('SIGKILL'), FINISH_MS);
        const closed = new Promise<void>((resolve) => {
          child.once('exit', () => {
            clearTimeout(force);
            closing.delete(closed);
            resolve();
            void joinPieces(outputPath);
          });
        });
        closing.add(closed);
        reject(new Error('Cancelled'));
      };
      child.once('error', reject);
      child.once('close', (code) => {
        const failure = new FfmpegError(`ffmpeg exited with code ${code}: ${reasonOf(stderr)}`, stderr);
        if (code === 0 && !failure.code) resolve();
        else reject(failure);
      });
      if (signal.aborted) cancel();
      else signal.addEventListener('abort', cancel);
    });
    await joinPieces(outputPath);
  } finally {
    clearInterval(heartbeat);
    signal.removeEventListener('abort', cancel);
  }
}

/** Not every editing program takes a film in pieces. Where there is no room for both, they stay. */
async function joinPieces(film: string): Promise<void> {
  await writeWithFfmpeg(['-i', film, '-c', 'copy', '-movflags', '+faststart'], film).catch(() => undefined);
}
