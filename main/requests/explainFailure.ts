import { messageOf } from '../../common/errors';
import { translateMain } from './language';

/** Failures that lie in the user's surroundings, by the codes of system, database and network. */
const SURROUNDINGS: readonly [codes: RegExp, text: string][] = [
  // The database needs room for a file of its own before it reads anything.
  [/^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)$/, 'failures.diskFull'],
  [/^(EACCES|EPERM|EROFS)$/, 'failures.noAccess'],
  [/^SQLITE_(READONLY|CANTOPEN|BUSY)/, 'failures.databaseLocked'],
  [/^(ECONN|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT|UND_ERR_)/, 'failures.unreachable'],
  [/^TimeoutError$/, 'failures.late'],
  [/^OrderUnanswered$/, 'failures.orderUnanswered'],
  [/^DOWNLOAD_FAILED$/, 'failures.notDownloaded'],
  [/^KeyRefused$/, 'failures.keyRefused'],
  [/^NotAMedium$/, 'failures.notAMedium'],
  // The parser's own words ("Unexpected token '<'") are for the log.
  [/^NonsenseAnswer$/, 'failures.nonsense'],
];

/**
 * The words of a failure for the user. Where the cause lies outside of the program they say, in the user's language,
 * what to do about it; the error's own words follow in brackets.
 */
export function explainFailure(error: unknown, fallback?: string): string {
  const message = messageOf(error, fallback);
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const { code, name } = cause as NodeJS.ErrnoException;
    const [, text] = SURROUNDINGS.find(([codes]) => codes.test(typeof code === 'string' ? code : name)) ?? [];
    if (text) return translateMain(text, { message });
  }
  return message;
}
