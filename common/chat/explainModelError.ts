import type { Translate } from '../text';

/** Words for the user where a service has failed, or was never set up; every other error keeps its own. */
export function explainModelError(error: string, translate: Translate): string {
  const [, status = '', reason = ''] =
    /gateway (?:answered HTTP |reported an error \()(\d+)\)?(?:: (.*))?/s.exec(error) ?? [];
  if (status === '401') return translate('failures.keyRefused', { message: error });
  if (/^(408|429|5..)$/.test(status)) return translate('failures.late', { message: error });
  if (error.includes('gateway sent an unreadable answer')) return translate('failures.nonsense');
  if (error.includes('calling the model gateway'))
    return translate('failures.unreachable', { message: error });
  if (error.includes('No model gateway is set up')) return translate('failures.gatewayNotSetUp');
  if (error.includes('Please configure a chat model')) return translate('mediaTasks.ends.noModel');
  if (/Sign in to enable cloud storage|This version has no cloud storage/.test(error))
    return translate('failures.storageSignedOut');
  if (!status.startsWith('4')) return error;
  return translate(`mediaTasks.ends.${reason ? 'refused' : 'refusedSilently'}`, { status, reason });
}
