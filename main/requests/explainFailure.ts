import { messageOf } from '../../common/errors';
import { hideSecrets } from '../../platform/secrets';
import { translateMain } from './language';

/** Failures that lie in the user's surroundings, by the codes of system, database and network. */
const SURROUNDINGS: readonly [codes: RegExp, text: string][] = [
  // The database needs room for a file of its own before it reads anything.
  [/^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)$/, 'failures.diskFull'],
  [/^(EACCES|EPERM|EROFS)$/, 'failures.noAccess'],
  [/^EBUSY$/, 'failures.inUse'],
  [/^SQLITE_(READONLY|CANTOPEN|BUSY)/, 'failures.databaseLocked'],
  [/^(ECONN|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT|UND_ERR_)/, 'failures.unreachable'],
  [/^PROXY_LOGIN$/, 'failures.proxyLogin'],
  [/^PROXY_/, 'failures.proxyAddress'],
  [/^AddressRefused$/, 'failures.addressRefused'],
  [/^TimeoutError$/, 'failures.late'],
  [/^(ServiceDown|BrokenAnswer)$/, 'failures.down'],
  [/^OrderUnanswered$/, 'failures.orderUnanswered'],
  [/^OrderLost$/, 'failures.orderLost'],
  [/^(DOWNLOAD_FAILED|NotDownloaded)$/, 'failures.notDownloaded'],
  [/^NO_HOSTED_SERVICE$/, 'failures.noHostedService'],
  [/^NO_CLOUD_STORAGE$/, 'failures.storageSignedOut'],
  [/^PORT_TAKEN$/, 'failures.portTaken'],
  [/^GATEWAY_NOT_SET_UP$/, 'failures.gatewayNotSetUp'],
  [/^ACCOUNT_SIGNED_OUT$/, 'failures.accountSignedOut'],
  [/^ACCOUNT_DOWN$/, 'failures.accountDown'],
  [/^ACCOUNT_SILENT$/, 'failures.accountSilent'],
  [/^NO_MORE_ORDERS$/, 'failures.noMoreOrders'],
  [/^GATEWAY_KEY_GONE$/, 'failures.gatewayKeyGone'],
  [/^KeyRefused$/, 'failures.keyRefused'],
  [/^ModelElsewhere$/, 'failures.modelElsewhere'],
  [/^NotAMedium$/, 'failures.notAMedium'],
  [/^FfmpegError$/, 'failures.unusableMedium'],
  [/^CutAnswer$/, 'chatRuns.textNotFinished'],
  [/^FilteredAnswer$/, 'chatRuns.replyFiltered'],
  // The parser's own words ("Unexpected token '<'") are for the log.
  [/^(NonsenseAnswer|Z_[A-Z]+_ERROR)$/, 'failures.nonsense'],
];

/**
 * The words of a failure for the user. Where the cause lies outside of the program they say, in the user's language,
 * what to do about it; the error's own words follow in brackets.
 */
export function explainFailure(error: unknown, fallback?: string): string {
  const message = hideSecrets(messageOf(error, fallback));
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const { code, name } = cause as NodeJS.ErrnoException;
    const [, text] = SURROUNDINGS.find(([codes]) => codes.test(typeof code === 'string' ? code : name)) ?? [];
    if (text) return translateMain(text, { message });
  }
  return message;
}
