import { messageOf } from '../../../common/errors';
import { MAX_EPISODES } from '../../../common/series';
import { t } from '../../language';

/** Reasons that have their words elsewhere than the single ones of "series.errors". */
const WORDS: Readonly<Record<string, string>> = {
  systemCharacterLocked: 'shortDrama.characters.systemCharacterLocked',
  'Failed to generate anchor': 'shortDrama.characters.generateAnchorFailed',
  'Reference audio must be between 5 seconds and 1 minute':
    'shortDrama.characters.referenceAudioInvalidDuration',
  'Unsupported reference audio format': 'shortDrama.characters.referenceAudioUnsupported',
};

/** The recording of a voice of the catalog. */
const NOT_FETCHED = /^Failed to fetch preview: (\d+)$/;

/** Why the main process has refused something about a series, in the user's language where the program has the words. */
export function explainRefusal(error: unknown, fallbackKey = 'common.error'): string {
  const reason = typeof error === 'string' ? error : messageOf(error, '');
  if (!reason) return t(fallbackKey);
  const [, status] = NOT_FETCHED.exec(reason) ?? [];
  if (status) return t('failures.notDownloaded', { message: `HTTP ${status}` });
  const key = Object.hasOwn(WORDS, reason) ? WORDS[reason]! : `series.errors.${reason}`;
  // No key holds a blank; a longer reason is a sentence by itself.
  if (/\s/.test(key)) return reason;
  const sentence = t(key, { max: MAX_EPISODES });
  return sentence === key ? reason : sentence;
}
