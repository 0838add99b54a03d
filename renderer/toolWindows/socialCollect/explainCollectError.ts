import { t } from '../../language';

/** What the collectors say to programs, and its words for the user. The rest is for him already. */
const WORDS: readonly [says: RegExp, key: string][] = [
  [/^JOB_ALREADY_RUNNING$/, 'running'],
  [/^MIX_INPUT_REQUIRED$/, 'mixInput'],
  [/^MIX_ID_NOT_FOUND$/, 'noMix'],
  [/^web_rid required/, 'noRoom'],
  [/^aweme_id required/, 'noPost'],
  [/^FLV_URL_NOT_FOUND$/, 'noStream'],
  [/\bHTTP (\d+)$/, 'http'],
  [/\bUnsupported media host/, 'host'],
  [/\bDownloaded file too small|\bUnexpected content-type/, 'notMedia'],
  [/\bFile too large$/, 'tooLarge'],
];

export function explainCollectError(error: string): string {
  for (const [says, key] of WORDS) {
    const found = says.exec(error);
    if (found) return t(`socialCollect.errors.${key}`, { status: found[1] ?? '' });
  }
  return error;
}
