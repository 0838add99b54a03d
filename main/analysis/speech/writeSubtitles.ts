import { buildSrt, groupAsrWords, type SpokenWord } from '../../../common/subtitles';
import { writeFileAtomic } from '../../../platform/files';

/** Writes recognised words as an SRT file; its folders are made as needed. */
export async function writeSubtitles(words: readonly SpokenWord[], file: string): Promise<void> {
  await writeFileAtomic(file, buildSrt(groupAsrWords(words)));
}
