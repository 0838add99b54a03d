import { explainTaskError, VOICES_MISSING } from '../tasks/explainTaskError';
import type { Translate } from '../text';

/** Ends a talk while the account gives no key, and there is no other. */
export const ACCOUNT_DOWN = 'The service of the account does not answer';

/** What only the settings can mend, with the words for it. */
const FAULTS_OF_SETTINGS: readonly [fault: RegExp, text: string][] = [
  [/gateway (?:answered HTTP |reported an error \()401\b/, 'failures.keyRefused'],
  [/No model gateway is set up/, 'failures.gatewayNotSetUp'],
  [/gateway leads to another address/, 'failures.gatewayMoved'],
  [/Please configure a [\w ]+ model in Settings/, 'mediaTasks.ends.noModel'],
];

const faultOfSettings = (error: string) => FAULTS_OF_SETTINGS.find(([fault]) => fault.test(error))?.[1];

/** Whether the user must see to his gateway, its key, its models or its voices first. */
export function isForSettings(error: string): boolean {
  return faultOfSettings(error) !== undefined || error.includes(VOICES_MISSING);
}

/** Words for the user where a service has failed, or was never set up; every other error keeps its own. */
export function explainModelError(error: string, translate: Translate): string {
  if (error.includes(VOICES_MISSING)) return explainTaskError(error, translate);
  const [, status = '', isRefused, reason = ''] =
    /gateway (?:answered HTTP |reported an error \()(\d+)\)?(, a refusal)?(?:: (.*))?/s.exec(error) ?? [];
  if (error.includes(ACCOUNT_DOWN)) return translate('failures.accountDown');
  const fault = faultOfSettings(error);
  if (fault) return translate(fault, { message: error });
  if (!isRefused && /^(408|429|5..)$/.test(status)) return translate('failures.late', { message: error });
  if (error.includes('gateway sent an unreadable answer')) return translate('failures.nonsense');
  if (/proxy in \w+ refused the name/.test(error))
    return translate('failures.proxyLogin', { message: error });
  if (/proxy in \w+ refused the address/.test(error))
    return translate('failures.proxyAddress', { message: error });
  if (error.includes('calling the model gateway'))
    return translate('failures.unreachable', { message: error });
  if (error.includes('too long for the model')) return translate('failures.tooLong');
  if (/Sign in to enable cloud storage|This version has no cloud storage/.test(error))
    return translate('failures.storageSignedOut');
  if (!isRefused && !status.startsWith('4')) return error;
  return translate(`mediaTasks.ends.${reason ? 'refused' : 'refusedSilently'}`, { status, reason });
}
