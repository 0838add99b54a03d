import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { groupAsrWords } from '../../../common/subtitles';
import { formatMinutesSeconds } from '../../../common/text';
import { checkSpeechModel } from '../../../platform/speech';
import { probeMedia, runFfmpeg } from '../../media';
import { translateMain } from '../../requests';
import { resolveSpeechFolder } from '../speech/resolveSpeechFolder';
import { transcribeMedia } from '../speech/transcribeMedia';

export interface MediaTracks {
  hasAudio: boolean;
  hasSubtitle: boolean;
}

/** Subtitles that are pictures cannot be read as text. */
const PICTURE_SUBTITLES = /pgs|dvd_sub|dvb_sub|xsub/;

export async function probeMediaTracks(video: string, signal?: AbortSignal): Promise<MediaTracks> {
  const { streams } = await probeMedia(video, { signal });
  const subtitles = streams.find(({ codec_type }) => codec_type === 'subtitle');
  return {
    hasAudio: streams.some(({ codec_type }) => codec_type === 'audio'),
    hasSubtitle: !!subtitles && !PICTURE_SUBTITLES.test(subtitles.codec_name ?? ''),
  };
}

/** Whether this film needs a speech model that is not there. */
export async function lacksSpeechModel({ hasAudio, hasSubtitle }: MediaTracks): Promise<boolean> {
  if (!hasAudio || hasSubtitle) return false;
  return !(await checkSpeechModel(await resolveSpeechFolder())).ready;
}

/**
 * What is said in a film, line by line with its times: its subtitles, else its speech. `limitations` tells what could not
 * be had.
 */
export async function findSpokenText(
  video: string,
  { hasAudio, hasSubtitle }: MediaTracks,
  folder: string,
  signal?: AbortSignal,
): Promise<{ text: string; limitations: string[] }> {
  const limitations: string[] = [];
  if (hasSubtitle) {
    const text = await extractSubtitles(video, join(folder, 'embedded.srt'), signal);
    if (text) return { text, limitations };
    if (text === undefined) limitations.push(translateMain('vudezi.subtitlesUnread'));
  }
  if (!hasAudio) return { text: '', limitations: [...limitations, translateMain('vudezi.noSound')] };
  const heard = await transcribeMedia(video, { signal });
  const lines = groupAsrWords(heard.words).map(
    ({ start, end, text }) =>
      `[${formatMinutesSeconds(start, true)}-${formatMinutesSeconds(end, true)}] ${text}`,
  );
  const text = lines.join('\n') || heard.text.trim();
  return { text, limitations: text ? limitations : [...limitations, translateMain('vudezi.noSpeech')] };
}

/** The lines of the first subtitle track; nothing when it cannot be read. */
async function extractSubtitles(
  video: string,
  file: string,
  signal?: AbortSignal,
): Promise<string | undefined> {
  try {
    await runFfmpeg(['-i', video, '-map', '0:s:0', file], { timeoutMs: 120_000, signal });
    const srt = await readFile(file, 'utf8');
    return srt ? readSubtitleText(srt) : undefined;
  } catch (error) {
    if (signal?.aborted) throw error;
    return undefined;
  }
}

const ENTRY = /(?:^|\n)\d+\n(\d\d:\d\d:\d\d)[,.]\d{3} --> (\d\d:\d\d:\d\d)[,.]\d{3}[^\n]*(?:\n|$)/g;

/** A subtitle file without its numbers and markup, each entry behind its times. */
export function readSubtitleText(srt: string): string {
  const withoutHour = (time: string) => time.replace(/^00:/, '');
  return srt
    .replace(/\r\n?/g, '\n')
    .replace(ENTRY, (_, start, end) => `\n[${withoutHour(start)}-${withoutHour(end)}] `)
    .replace(/<[^>]*>/g, '')
    .replace(/^\[[\d:-]+\]\s*$/gm, '')
    .replace(/\n{2,}/g, '\n')
    .trim();
}
